import { calendarDate, positiveInteger } from "./checks";
import { RuleError } from "@velto/utils/rule-error";

/** Base loan amount above which FHA charges more. It does not follow the yearly loan limits. */
export const HIGH_BALANCE_THRESHOLD = 726_200;
/** Loans endorsed up to this day keep the reduced rate when they are refinanced. */
export const REDUCED_REFINANCE_ENDORSEMENT_CUTOFF = "2009-05-31";
/** With an LTV of at most 90 % the premium ends after eleven years. */
export const FHA_SHORT_DURATION_MONTHS = 132;

interface FhaMipInput {
  /** Dollars, before any financed upfront premium. */
  baseLoanAmount: number;
  termInMonths: number;
  ltvPercent: number;
  program?: string;
  refinanceType?: string;
  /** Endorsement date of the FHA loan being refinanced. */
  priorFhaEndorsementDate?: string;
}

interface FhaMip {
  annualRatePercent: number;
  durationMonths: number;
}

/** Annual premium in basis points: HUD Handbook 4000.1, Appendix 1.0, rates effective 20 March 2023. */
export function annualRateBps(input: FhaMipInput): number {
  const { baseLoanAmount, termInMonths, ltvPercent, program, refinanceType, priorFhaEndorsementDate } = input;
  if (program === "hawaiianHomeLands") return 0;
  if ((refinanceType === "streamline" || refinanceType === "simple") && priorFhaEndorsementDate) {
    const endorsed = calendarDate(priorFhaEndorsementDate, "prior FHA endorsement date");
    if (endorsed <= REDUCED_REFINANCE_ENDORSEMENT_CUTOFF) return 55;
  }
  const highBalance = baseLoanAmount > HIGH_BALANCE_THRESHOLD;
  if (termInMonths > 180) return (highBalance ? 70 : 50) + (ltvPercent > 95 ? 5 : 0);
  if (ltvPercent <= (highBalance ? 78 : 90)) return 15;
  return highBalance && ltvPercent > 90 ? 65 : 40;
}

export function calculateFhaAnnualMip(input: FhaMipInput): FhaMip {
  const { baseLoanAmount, termInMonths, ltvPercent } = input;
  if (!Number.isFinite(baseLoanAmount) || baseLoanAmount <= 0)
    throw new RuleError("Enter a loan amount greater than $0 to calculate FHA mortgage insurance.");
  positiveInteger(termInMonths, "loan term in months");
  if (!Number.isFinite(ltvPercent) || ltvPercent <= 0)
    throw new RuleError("Enter a property value to calculate FHA mortgage insurance.");
  const basisPoints = annualRateBps(input);
  const charged = ltvPercent <= 90 ? Math.min(termInMonths, FHA_SHORT_DURATION_MONTHS) : termInMonths;
  return { annualRatePercent: basisPoints / 100, durationMonths: basisPoints === 0 ? 0 : charged };
}
