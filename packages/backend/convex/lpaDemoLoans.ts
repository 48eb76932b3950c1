import { memberQuery } from "./lib/functions";

/** Test loans whose findings are known in advance. */
export const LPA_CASES = [
  { key: "accept-purchase", label: "Accept: Purchase, Primary Residence" },
  { key: "accept-refinance", label: "Accept: No Cash-Out Refinance" },
  { key: "accept-appraisal-waiver", label: "Accept: Eligible for an Appraisal Waiver" },
  { key: "caution-credit", label: "Caution: Low Credit Score" },
  { key: "caution-debt", label: "Caution: High Debt-to-Income Ratio" },
] as const;

export const listCases = memberQuery({
  anyRole: true,
  args: {},
  handler: async ({ caller }) => (caller.role === "borrower" ? [] : LPA_CASES.map((testCase) => ({ ...testCase }))),
});
