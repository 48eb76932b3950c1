import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { productTermUpdate } from "@velto/loan/scenarios/loan-term";
import type { ScenarioTerms } from "@velto/loan/scenarios/types";
import { titleWords } from "@velto/utils/title";
import { exceedsCountyLimit } from "./eligibility";
import type { InternalProductAssertions } from "./internal-products";

type Provider = NonNullable<PricingInputs["programProvider"]>;
type Program = NonNullable<PricingInputs["productProgram"]>;

/** The type of a loan, which comes with its product: no control sets it. */
export interface LoanType {
  provider: Provider;
  program: Program;
}

/** Made for nothing else than a lower rate on a loan of VA's. */
const VA_RATE_REDUCTIONS: readonly Program[] = ["vaIrrrl", "vaCreditQualifyingIrrrl"];

const JUMBO: readonly Program[] = ["jumboSmart", "superJumbo", "jumbo"];

/** The type that a loan gets with a product. One that serves several leaves the loan its own. */
export function loanTypeOf(
  { programProvider = [], productProgram = [] }: InternalProductAssertions,
  own: Provider,
): LoanType {
  const provider = programProvider.length === 0 || programProvider.includes(own) ? own : programProvider[0]!;
  const [program = "standard"] = productProgram;
  return { provider, program: JUMBO.includes(program) ? "jumbo" : program };
}

/** The type that a scenario has: that of its product, or what its terms tell. */
export function scenarioLoanType(scenario: TypedTerms, product: InternalProductAssertions | undefined): LoanType {
  const provider = scenario.program?.family ?? "conventional";
  if (product) return loanTypeOf(product, provider);
  return scenario.qualification?.incomeMethod
    ? { provider: "nonQm", program: "dscr" }
    : { provider, program: "standard" };
}

/** Above the county's limit every conventional loan is a jumbo loan: there "jumbo" counts as the ordinary program. */
function commonType({ provider, program }: LoanType, facts: PricingInputs): LoanType {
  const isOrdinary = program === "jumbo" && provider === "conventional" && exceedsCountyLimit(facts);
  return { provider, program: isOrdinary ? "standard" : program };
}

export function sharesLoanType(one: LoanType, other: LoanType, facts: PricingInputs): boolean {
  const [a, b] = [commonType(one, facts), commonType(other, facts)];
  return a.provider === b.provider && a.program === b.program;
}

const PROVIDER_NAMES: Record<Provider, string> = {
  conventional: "Conventional",
  fha: "FHA",
  va: "VA",
  usda: "USDA",
  nonQm: "Non-QM",
  other: "Other",
};
const PROGRAM_NAMES: { [Name in Program]?: string } = { dscr: "DSCR", homeReady: "HomeReady" };

export const loanTypeName = ({ provider, program }: LoanType): string =>
  program === "standard" ? PROVIDER_NAMES[provider] : (PROGRAM_NAMES[program] ?? titleWords(program));

type Qualification = NonNullable<ScenarioTerms["qualification"]>;

interface TypedTerms {
  program?: ScenarioTerms["program"];
  qualification?: Pick<Qualification, "incomeMethod">;
  mortgageInsuranceMonthlyAmountCents?: number;
  baseLoanAmountCents?: number;
  noteAmountCents?: number;
  setAsideFee?: { provider: string; amountCents: number };
  maturityTermMonths?: number;
  amortizationTermMonths?: number;
  setAsideTermMonths?: number;
  replacesVaLoan?: boolean;
}

/**
 * The part of a stated upfront fee that is financed. Only the type of loan that charges it finances it: other types do
 * without until that type comes back, and have no stated fee of their own.
 */
function financedWith(terms: TypedTerms, from: Provider, to: Provider) {
  const { baseLoanAmountCents: base, noteAmountCents, setAsideFee } = terms;
  if (from === to || base === undefined) return { noteAmountCents, setAsideFee };
  const amountCents = (noteAmountCents ?? base) - base;
  const fee = amountCents > 0 ? { provider: from, amountCents } : setAsideFee;
  return fee?.provider === to
    ? { noteAmountCents: base + fee.amountCents, setAsideFee: undefined }
    : { noteAmountCents: undefined, setAsideFee: fee };
}

export const familyOf = (provider: Provider) => (provider === "nonQm" ? "conventional" : provider);

/** Whether a loan of these terms can have the product without becoming one of another type. */
export function keepsLoanType(terms: TypedTerms, product: InternalProductAssertions): boolean {
  const own = scenarioLoanType(terms, undefined);
  const { provider, program } = loanTypeOf(product, own.provider);
  const keepsIncome = product.productProgram === undefined || (program === "dscr") === (own.program === "dscr");
  return keepsIncome && familyOf(provider) === familyOf(own.provider);
}

/** Whether a loan of these terms can have the product without another term. */
export const keepsTerm = (terms: TypedTerms, product: InternalProductAssertions): boolean =>
  !("maturityTermMonths" in productTermUpdate(terms, product.termMonths));

/** The scenario's terms with a product: its program, a term that it allows, and whether it qualifies on rent. */
export function termsWithProduct<Terms extends TypedTerms>(
  scenario: Terms,
  own: LoanType,
  product: InternalProductAssertions,
): Terms {
  const { provider, program } = loanTypeOf(product, own.provider);
  const { incomeMethod, ...qualification } = scenario.qualification ?? {};
  return {
    ...scenario,
    ...financedWith(scenario, own.provider, provider),
    ...productTermUpdate(scenario, product.termMonths),
    program: { family: familyOf(provider) },
    ...(VA_RATE_REDUCTIONS.includes(program) && { replacesVaLoan: true }),
    // A premium holds for the type of loan that it was stated for.
    mortgageInsuranceMonthlyAmountCents:
      provider === own.provider && program === own.program ? scenario.mortgageInsuranceMonthlyAmountCents : undefined,
    qualification: program === "dscr" ? { ...qualification, incomeMethod: incomeMethod ?? ON_RENT } : qualification,
  };
}

const ON_RENT = { kind: "dscr", denominator: "PITIA", rentAdjustmentPercent: 0 } as const;
