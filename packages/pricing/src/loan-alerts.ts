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

/** Below these scores no mortgage insurer takes a loan, and FHA wants more than 3.5 % down. */
const LOWEST_SCORE: { readonly [Name in LoanType["provider"]]?: number } = { conventional: 620, fha: 580 };

/**
 * The share of the value that is still possible below that score: a loan that needs no insurance, and FHA's with 10 %
 * down.
 */
const UNINSURED_LTV = 80;
const LOW_SCORE_LTV: { readonly [Name in LoanType["provider"]]?: number } = { conventional: UNINSURED_LTV, fha: 90 };

/** Below this score FHA insures no loan, whatever the down payment. */
export const LOWEST_FHA_SCORE = 500;

export const isUninsurable = ({ qualifyingCreditScore: score }: PricingInputs, { provider }: LoanType): boolean =>
  provider === "fha" && score !== undefined && score < LOWEST_FHA_SCORE;

export const hasLowScore = ({ qualifyingCreditScore }: PricingInputs, { provider }: LoanType): boolean =>
  qualifyingCreditScore !== undefined && qualifyingCreditScore < (LOWEST_SCORE[provider] ?? 0);

/** The agencies lend more than this only at fixed rates, and up to the base limit. */
const PLAIN_LTV = 95;

/** The greatest usual loan in percent of the value, and the reason for that limit. */
interface UsualLtv {
  percent: number;
  because?: string;
  /** The share of the value under liens that stay beside the loan and count along. */
  staying: number;
}

type Limit = Omit<UsualLtv, "staying"> & {
  /** Insurers look at the loan alone, without the liens beside it. */
  isOfLoanAlone?: true;
};

function reducedLtv(facts: PricingInputs, type: LoanType, noteAmount: number | undefined): Limit[] {
  const {
    qualifyingCreditScore,
    rateType,
    highBalance,
    loanPurpose = "purchase",
    ltvPercent = 0,
    loanAmount = 0,
  } = facts;
  const isConventional = type.provider === "conventional";
  const isInsured = !isConventional || ltvPercent > UNINSURED_LTV;
  const lowScore = isInsured && hasLowScore(facts, type) ? LOW_SCORE_LTV[type.provider] : undefined;
  return [
    ...(lowScore === undefined
      ? []
      : [{ percent: lowScore, because: `with a score of ${qualifyingCreditScore}`, isOfLoanAlone: true as const }]),
    ...(isConventional && rateType === "arm" ? [{ percent: PLAIN_LTV, because: "with an adjustable rate" }] : []),
    ...(isConventional && highBalance ? [{ percent: PLAIN_LTV, because: "with a high balance" }] : []),
    // VA guarantees no refinance above the value, its own fee included.
    ...(type.provider === "va" && loanPurpose !== "purchase" && noteAmount && noteAmount > loanAmount
      ? [{ percent: Math.floor((loanAmount / noteAmount) * 10_000) / 100, because: "with the funding fee on top" }]
      : []),
  ];
}

/**
 * The share of the value above which a loan is worth a second look; null where the program is only for homes that the
 * borrower lives in. Of jumbo and non-QM loans the investors' guidelines alone decide. The note amount holds what the loan
 * finances on top.
 */
export function usualLtv(facts: PricingInputs, type: LoanType, noteAmount?: number): UsualLtv | null | undefined {
  const { loanPurpose = "purchase", occupancy = "primary", numberOfUnits = 1 } = facts;
  const shares = type.program === "jumbo" ? undefined : USUAL_LTV[type.provider];
  if (!shares) return undefined;
  const share = shares[loanPurpose][occupancy];
  if (!share) return null;
  const beside = stayingPercent(facts, type);
  const limits: Limit[] = [{ percent: share[numberOfUnits > 1 ? 1 : 0] }, ...reducedLtv(facts, type, noteAmount)];
  return limits
    .map(({ isOfLoanAlone, ...limit }) => ({ ...limit, staying: isOfLoanAlone ? 0 : beside }))
    .reduce((least, each) => (each.percent - each.staying < least.percent - least.staying ? each : least));
}

/** Up to this share of the value, states and cities help buyers of their own home with the down payment. */
const HELPED_CLTV = 105;

/**
 * The share of the value that liens take which stay beside the loan, as far as it counts: the agencies allow both together
 * what they allow one loan, and FHA does so for refinances. VA has no limit for them.
 */
function stayingPercent(
  { ltvPercent = 0, cltvPercent = ltvPercent, loanPurpose = "purchase", occupancy = "primary" }: PricingInputs,
  { provider }: LoanType,
): number {
  const isHelped = loanPurpose === "purchase" && occupancy === "primary";
  const mostFree = !isHelped ? 0 : provider === "conventional" ? HELPED_CLTV : Infinity;
  return ["conventional", "fha"].includes(provider) && cltvPercent > mostFree ? cltvPercent - ltvPercent : 0;
}

export function hasHighLtv(facts: PricingInputs, type: LoanType, noteAmount?: number): boolean {
  const usual = usualLtv(facts, type, noteAmount);
  if (!usual) return usual === null;
  // A loan of exactly that share must not come out a hair above it.
  return Number(((facts.ltvPercent ?? 0) + usual.staying).toFixed(8)) > usual.percent;
}

export const usualDti = ({ programProvider }: PricingInputs): number => (programProvider === "fha" ? 56.99 : 50);

/**
 * In dollars: how much cash a refinance for a lower rate or another term may pay out, with the agencies and with the
 * government.
 */
export function mostPaidOut(
  { loanPurpose, lienPosition, loanAmount = 0 }: PricingInputs,
  { provider, program }: LoanType,
): number | undefined {
  if (loanPurpose !== "refi" || lienPosition === "second" || program === "jumbo") return undefined;
  if (provider === "conventional") return Math.max(2000, loanAmount / 100);
  return provider === "nonQm" || provider === "other" ? undefined : 500;
}

export const hasHighDti = (facts: PricingInputs): boolean =>
  debtRatio(facts.dtiPercent ?? 0, facts.aus) > usualDti(facts);
