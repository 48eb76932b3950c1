import type { PROPERTY_USAGE_TYPES } from "../vocabulary/loan-fields";
import type { ScenarioTerms } from "./types";

// Forms, leads, loan files and prices name purpose and use of a loan by one word each; scenarios keep what it means.

export const PURPOSES = {
  purchase: { kind: "purchase" },
  refi: { kind: "refinance", cashOut: "NoCashOut" },
  refiCashOut: { kind: "refinance", cashOut: "CashOut" },
} as const;
export type LoanPurpose = keyof typeof PURPOSES;

export function purposeOf({ purpose }: Pick<ScenarioTerms, "purpose">): LoanPurpose | undefined {
  if (purpose?.kind === "purchase") return "purchase";
  if (purpose?.kind === "refinance") return purpose.cashOut === "CashOut" ? "refiCashOut" : "refi";
  return undefined;
}

export const OCCUPANCIES = { primary: "PrimaryResidence", secondary: "SecondHome", investment: "Investment" } as const;
export type Occupancy = keyof typeof OCCUPANCIES;

/** How a scenario states the use of its home. Lenders know three uses; a property may have another one. */
export const occupancyFor = (
  usage: (typeof PROPERTY_USAGE_TYPES)[number] | null | undefined,
): ScenarioTerms["proposedPropertyUsageType"] => (usage && usage !== "Other" ? { value: usage } : undefined);

const WORDS = { PrimaryResidence: "primary", SecondHome: "secondary", Investment: "investment" } as const;

export function occupancyOf({
  proposedPropertyUsageType: usage,
}: Pick<ScenarioTerms, "proposedPropertyUsageType">): Occupancy | undefined {
  return usage ? WORDS[usage.value] : undefined;
}

/** A lower rate for a loan that VA has guaranteed already. To VA every other refinance is a cash-out. */
export const isVaRateReduction = (terms: Pick<ScenarioTerms, "purpose" | "replacesVaLoan">): boolean =>
  terms.replacesVaLoan === true && purposeOf(terms) === "refi";

/** A borrower who replaces a VA loan has used the benefit before. */
export const hasUsedVaBenefit = (terms: Pick<ScenarioTerms, "hasUsedVaBenefit" | "replacesVaLoan">): boolean =>
  terms.hasUsedVaBenefit === true || terms.replacesVaLoan === true;
