import { roundToCent } from "@velto/utils/money";
import { exceeds, isBelow, shortfall } from "./amounts";
import { getHistoryMonths } from "./income-dates";
import { type IncomeProgram, resolveIncomePolicy } from "./income-policy";
import {
  type BusinessTaxForm,
  type QualifyingIncomeInput,
  type QualifyingIncomeResult,
  type SelfEmploymentIncomeDraft,
  type SelfEmploymentTaxYear,
  withoutIncome,
} from "./income-types";

const DECLINING: Record<IncomeProgram, string> = {
  du: "Fannie Mae self-employment income is declining and requires analysis of the earnings trend, business viability, and stabilization; the Selling Guide does not provide a general numeric threshold.",
  lpa: "Freddie Mac self-employment income is declining and requires the change to be explained and supported for stability and likely three-year continuance; the 10% employee-income trigger does not apply.",
  fha: "FHA self-employment income is declining; use the lesser of the full-history average or the previous-year average.",
  va: "VA self-employment income is declining. Analyze the cause and whether the trend will continue or reverse, and obtain viability and future-earnings evidence if unclear.",
};

/** A year's cash flow as the tax form shows it; only partnerships and corporations are shared by ownership. */
export function adjustedSelfEmploymentAnnualIncome(taxForm: BusinessTaxForm, year: SelfEmploymentTaxYear): number {
  const share = Math.min(1, Math.max(0, year.ownershipPercent / 100));
  const cashFlow =
    year.netProfitOrOrdinaryIncome +
    year.depreciation +
    year.depletion +
    year.amortization +
    year.casualtyLoss +
    year.nonRecurringLoss -
    year.nonRecurringIncome -
    year.mealsAndTravel;
  // A sole proprietor's return has no balance sheet, and the page no field for a debt that an earlier tax form has left
  // in the draft.
  const sharedCashFlow = (cashFlow - year.shortTermDebt) * share;
  switch (taxForm) {
    case "schedule_c":
      return cashFlow + year.homeOffice;
    case "form_1065":
      return year.guaranteedPayments + sharedCashFlow;
    case "form_1120s":
    case "form_1120":
      return year.officerCompensation + sharedCashFlow;
  }
}

export function calculateSelfEmploymentIncome(
  input: QualifyingIncomeInput<SelfEmploymentIncomeDraft>,
): QualifyingIncomeResult {
  const { draft, program } = input;
  const policy = resolveIncomePolicy(input);
  const years = draft.taxYears
    .filter((year) => year.months > 0)
    .toSorted((a, b) => b.year - a.year)
    .map((year) => ({ ...year, adjusted: adjustedSelfEmploymentAnnualIncome(draft.taxForm, year) }));
  const [latest, prior] = years;
  const invalid = years.some((year) => year.months > 12 || year.ownershipPercent < 0 || year.ownershipPercent > 100);
  if (!draft.businessStartDate || !draft.ownershipStartDate || !latest || invalid)
    return withoutIncome(policy, "draft", "Complete the business history and tax-return fields.");
  if (latest.ownershipPercent < 25)
    return withoutIncome(policy, "not_usable", "Ownership below 25% is outside this self-employment calculation.");

  const sum = (amount: (year: (typeof years)[number]) => number) =>
    years.reduce((total, year) => total + amount(year), 0);
  const historyMonthly = sum((year) => year.adjusted) / sum((year) => year.months);
  const latestMonthly = latest.adjusted / latest.months;
  const priorMonthly = prior ? prior.adjusted / prior.months : latestMonthly;
  const declining = isBelow(latestMonthly, priorMonthly);

  const reviewReasons: string[] = [];
  if (years.length === 1) reviewReasons.push(singleYearReason(input));
  if (declining) reviewReasons.push(DECLINING[program]);
  if (program === "fha" && exceeds(shortfall(priorMonthly, latestMonthly), 0.2))
    reviewReasons.push(
      "FHA self-employment income declined by more than 20%, requiring a downgrade from TOTAL to manual underwriting. Manual use of a 20%-or-greater reduction also requires an extenuating circumstance, at least 12 months at a stable or increasing reduced level, and qualification using the reduced amount.",
    );
  const passThrough = draft.taxForm === "form_1065" || draft.taxForm === "form_1120s";
  if (passThrough && years.some((year) => year.distributions < roundToCent(Math.max(0, year.adjusted))))
    reviewReasons.push("Pass-through income exceeds distributions and requires business liquidity review.");
  if (program === "du" && draft.taxForm === "form_1120" && years.some((year) => year.ownershipPercent < 100))
    reviewReasons.push("Fannie Mae requires 100% ownership to use ordinary C-corporation income.");
  if (program === "va")
    reviewReasons.push("VA self-employment income requires underwriter stability and continuation review.");

  const monthlyAmount = roundToCent(
    program === "fha" || declining ? Math.min(historyMonthly, latestMonthly) : historyMonthly,
  );
  return {
    ...policy,
    components: [{ type: "self_employment", amount: monthlyAmount }],
    monthlyAmount,
    rationale: [
      "Tax-return cash flow applies form-specific noncash and nonrecurring adjustments before averaging.",
      "Each tax year uses that year's borrower ownership percentage.",
    ],
    reviewReasons,
    status: reviewReasons.length > 0 ? "needs_review" : monthlyAmount === 0 ? "not_usable" : "calculated",
  };
}

function singleYearReason({ draft, asOfDate }: QualifyingIncomeInput<SelfEmploymentIncomeDraft>): string {
  const short = [draft.businessStartDate, draft.ownershipStartDate].some(
    (start) => getHistoryMonths(start, asOfDate) < 60,
  );
  return short
    ? "A one-year self-employment history requires the applicable short-history exception."
    : "The one-year return exception requires underwriter confirmation.";
}
