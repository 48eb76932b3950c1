import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { debtRatio } from "./investor-ratio";
import type { LoanType } from "./loan-type";

type Purpose = NonNullable<PricingInputs["loanPurpose"]>;
type Occupancy = NonNullable<PricingInputs["occupancy"]>;

/** In percent of the value: for one unit, and for two to four. */
type Share = readonly [one: number, more: number];
type Shares = Readonly<Record<Purpose, { readonly [Use in Occupancy]?: Share }>>;

/** Up to where loans are made, as the agencies' eligibility matrix and the government's programs have it in 2026. */
const USUAL_LTV: { readonly [Name in LoanType["provider"]]?: Shares } = {
  conventional: {
    purchase: { primary: [97, 95], secondary: [90, 90], investment: [85, 75] },
    refi: { primary: [97, 95], secondary: [90, 90], investment: [75, 75] },
    refiCashOut: { primary: [80, 75], secondary: [75, 75], investment: [75, 70] },
  },
  fha: {
    purchase: { primary: [96.5, 96.5] },
    refi: { primary: [97.75, 97.75] },
    refiCashOut: { primary: [80, 80] },
  },
  va: { purchase: { primary: [100, 100] }, refi: { primary: [100, 100] }, refiCashOut: { primary: [100, 100] } },
  usda: { purchase: { primary: [100, 100] }, refi: { primary: [100, 100] }, refiCashOut: { primary: [0, 0] } },
};

/**
 * The share of the value, in percent, above which a loan is worth a second look; null where the program is only for homes
 * that the borrower lives in. Of jumbo and non-QM loans the investors' guidelines alone decide.
 */
export function usualLtv(
  { loanPurpose = "purchase", occupancy = "primary", numberOfUnits = 1 }: PricingInputs,
  { provider, program }: LoanType,
): number | null | undefined {
  const shares = program === "jumbo" ? undefined : USUAL_LTV[provider];
  if (!shares) return undefined;
  const share = shares[loanPurpose][occupancy];
  return share ? share[numberOfUnits > 1 ? 1 : 0] : null;
}

/**
 * The share of the value that liens take which stay beside the loan, as far as it counts: the agencies allow both together
 * what they allow one loan. FHA and VA have rules of their own for them.
 */
export const stayingPercent = ({ ltvPercent = 0, cltvPercent = ltvPercent }: PricingInputs, { provider }: LoanType) =>
  provider === "conventional" ? cltvPercent - ltvPercent : 0;

export function hasHighLtv(facts: PricingInputs, type: LoanType): boolean {
  const usual = usualLtv(facts, type);
  const share = (facts.ltvPercent ?? 0) + stayingPercent(facts, type);
  // A loan of exactly that share must not come out a hair above it.
  return usual === null || Number(share.toFixed(8)) > (usual ?? Infinity);
}

export const usualDti = ({ programProvider }: PricingInputs): number => (programProvider === "fha" ? 56.99 : 50);

export const hasHighDti = (facts: PricingInputs): boolean =>
  debtRatio(facts.dtiPercent ?? 0, facts.aus) > usualDti(facts);

/** Where mortgage insurers begin, and FHA with 3.5 % down. */
const LOWEST_SCORE: { readonly [Name in LoanType["provider"]]?: number } = { conventional: 620, fha: 580 };

export const hasLowScore = ({ qualifyingCreditScore }: PricingInputs, { provider }: LoanType): boolean =>
  qualifyingCreditScore !== undefined && qualifyingCreditScore < (LOWEST_SCORE[provider] ?? 0);
