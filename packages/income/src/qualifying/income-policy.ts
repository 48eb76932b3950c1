export type IncomeProgram = "du" | "lpa" | "fha" | "va";

export interface IncomePolicy {
  policyEffectiveDate: string;
  policyVersion: string;
}

/** The edition of the program's guide that a calculation follows. Dates are YYYY-MM-DD and compare as text. */
export function resolveIncomePolicy({
  applicationDate,
  asOfDate,
  program,
}: {
  applicationDate?: string;
  asOfDate: string;
  program: IncomeProgram;
}): IncomePolicy {
  switch (program) {
    case "du": {
      const current = (applicationDate || asOfDate) >= "2026-06-01";
      return {
        policyEffectiveDate: "2026-06-01",
        policyVersion: `Fannie Mae Selling Guide ${current ? "2026-06" : "pre-2026-06"}`,
      };
    }
    case "lpa":
      return { policyEffectiveDate: "2026-06-03", policyVersion: "Freddie Mac Guide 2026-06-03" };
    case "fha":
      return asOfDate >= "2026-11-10"
        ? { policyEffectiveDate: "2026-11-10", policyVersion: "HUD Handbook 4000.1 Update 18" }
        : { policyEffectiveDate: "2025-11-26", policyVersion: "HUD Handbook 4000.1 Update 17" };
    default:
      return { policyEffectiveDate: "2019-09-26", policyVersion: "VA Lenders Handbook Chapter 4 (2019-09-26)" };
  }
}
