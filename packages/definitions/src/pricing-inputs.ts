/*
 * Holds the vocabulary of loan pricing facts: one Convex validator from which the types and the
 * ordered list of fact names are derived, plus tables keyed by those names for labels, directly
 * answerable questions and defaults. The validator is the source, so a fact is added there first
 * and the compiler then demands its label. At run time, facts pass through the function at the
 * end, which copies them and fills the gaps that the policy table allows. Everything else here is
 * constant data without state.
 */
import { type Infer, v } from "convex/values";
import { literals } from "convex-helpers/validators";
import {
  DOCUMENTATION_TYPES,
  LIEN_POSITIONS,
  LOAN_PURPOSES,
  OCCUPANCIES,
  PRODUCT_PROGRAMS,
  PROGRAM_PROVIDERS,
  RATE_TYPES,
} from "./loan-definitions";

/**
 * This validator follows LOAN_PURPOSES, but the loanPurpose fact below doesn't use it: that one
 * spells out its own three values. A purpose added to the shared list is therefore accepted here
 * and still refused as a pricing fact until it is added there too.
 */
export const vRefiOrPurchase = literals(...LOAN_PURPOSES);
/**
 * The list is spread because literals takes each value as its own argument. The programProvider
 * fact reuses this validator, so a provider added to PROGRAM_PROVIDERS is accepted in pricing
 * inputs at once.
 */
export const vProgramProvider = literals(...PROGRAM_PROVIDERS);
/**
 * Shared with the productProgram fact in the same way: a program removed from PRODUCT_PROGRAMS is
 * refused from then on in both places.
 */
export const vProductProgram = literals(...PRODUCT_PROGRAMS);

/**
 * The facts about a loan scenario against which investor products are matched and priced. An absent fact is unknown,
 * never false or zero. Amounts are in dollars, percentages in points (80 is 80 %), `state` is an upper-case code.
 */
export const vPricingInputs = v.object({
  uwmLoanShield: v.optional(v.boolean()),
  uwmTempBuydown25: v.optional(v.boolean()),
  financedPropertyCount: v.optional(v.number()),
  dutyToServe: v.optional(v.boolean()),
  texas50a6: v.optional(v.boolean()),
  hudReo: v.optional(v.boolean()),
  existingAgencyLoan: v.optional(literals("fannie", "freddie", "usda", "other")),
  programProvider: v.optional(vProgramProvider),
  loanPurpose: v.optional(literals("purchase", "refi", "refiCashOut")),
  loanAmount: v.optional(v.number()),
  termMonths: v.optional(v.number()),
  rateType: v.optional(literals(...RATE_TYPES)),
  ltvPercent: v.optional(v.number()),
  cltvPercent: v.optional(v.number()),
  dtiPercent: v.optional(v.number()),
  creditScoreModel: v.optional(literals("fico", "vantage")),
  qualifyingCreditScore: v.optional(v.number()),
  occupancy: v.optional(literals(...OCCUPANCIES)),
  highBalance: v.optional(v.boolean()),
  productProgram: v.optional(vProductProgram),
  interestOnly: v.optional(v.boolean()),
  armFixedMonths: v.optional(v.number()),
  state: v.optional(v.string()),
  county: v.optional(v.string()),
  loanLimitYear: v.optional(v.number()),
  propertyType: v.optional(literals("singleFamily", "condo", "cooperative", "manufactured", "condotel")),
  numberOfUnits: v.optional(v.number()),
  detachedCondo: v.optional(v.boolean()),
  nonWarrantableCondo: v.optional(v.boolean()),
  subordinateFinancing: v.optional(v.boolean()),
  hcltvPercent: v.optional(v.number()),
  maximumLtvPercent: v.optional(v.number()),
  escrowWaived: v.optional(v.boolean()),
  amiPercent: v.optional(v.number()),
  highCostArea: v.optional(v.boolean()),
  firstTimeBuyer: v.optional(v.boolean()),
  aus: v.optional(literals("du", "lpa")),
  selfEmployed: v.optional(v.boolean()),
  selfEmploymentMonths: v.optional(v.number()),
  dscr: v.optional(v.number()),
  shortTermRental: v.optional(v.boolean()),
  documentation: v.optional(literals(...DOCUMENTATION_TYPES)),
  prepaymentMonths: v.optional(v.number()),
  prepaymentType: v.optional(literals("stepDown", "fixed", "none")),
  temporaryBuydown: v.optional(literals("none", "1-0", "2-1", "3-2-1")),
  foreignNational: v.optional(v.boolean()),
  itin: v.optional(v.boolean()),
  noCreditScore: v.optional(v.boolean()),
  noCreditEvent: v.optional(v.boolean()),
  creditEventMonths: v.optional(v.number()),
  forbearanceMonths: v.optional(v.number()),
  cashOutAmount: v.optional(v.number()),
  cashOutPurpose: v.optional(literals("debtConsolidation", "homeImprovement", "other")),
  delayedFinancing: v.optional(v.boolean()),
  fitsAgencyGuidelines: v.optional(v.boolean()),
  existingInvestorBorrower: v.optional(v.boolean()),
  currentServicerNmlsId: v.optional(v.string()),
  compassCredit: v.optional(v.boolean()),
  titleAcceptance: v.optional(v.boolean()),
  purchasePlus: v.optional(v.boolean()),
  homePath: v.optional(v.boolean()),
  preferredTitleProvider: v.optional(v.boolean()),
  loanAmountException: v.optional(v.boolean()),
  paceLienPayoff: v.optional(v.boolean()),
  specPay: v.optional(v.boolean()),
  noteRatePercent: v.optional(v.number()),
  lenderPaidMi: v.optional(v.boolean()),
  lienPosition: v.optional(literals(...LIEN_POSITIONS)),
});

/**
 * Each field of the validator is optional, so an empty object is a valid value and a reader must
 * handle undefined for whatever fact it uses. Deriving the type keeps the compile-time shape and
 * the run-time check from drifting apart.
 */
export type PricingInputs = Infer<typeof vPricingInputs>;
/**
 * This union ties the tables below to the validator. A new field there stops PRICING_FIELDS from
 * compiling until it has a label and a unit. The supplemental list and the policy raise no such
 * error, because both may leave facts out, so whether the new fact belongs in them has to be
 * decided by hand.
 */
export type PricingFact = keyof PricingInputs;

/** The names of all facts, in the order in which missing ones are listed. */
export const pricingFacts = Object.keys(vPricingInputs.fields) as PricingFact[];

/**
 * A unit doesn't reveal the type of the value. "input" covers text (state), numbers
 * (hcltvPercent), booleans (escrowWaived) and fixed choices (aus) alike. Nor do similar facts
 * share a unit: ltvPercent has "percent" while hcltvPercent has "input". Code that needs the kind
 * of value must look at the validator.
 */
type PricingUnit = "input" | "percent" | "months" | "enum" | "boolean" | "number" | "dollars" | "score";

/**
 * Complete by type: a missing or misspelt fact is a compile error. The order of entries here has
 * no effect on pricingFacts, which takes its order from the validator. A label may differ from its
 * key, as with programProvider, which reads "Loan Type".
 */
export const PRICING_FIELDS: Readonly<Record<PricingFact, { readonly label: string; readonly unit: PricingUnit }>> = {
  uwmLoanShield: { label: "UWM Loan Shield", unit: "boolean" },
  uwmTempBuydown25: { label: "UWM Temp Buydown 25", unit: "boolean" },
  financedPropertyCount: { label: "Financed Property Count", unit: "number" },
  dutyToServe: { label: "Duty to Serve Eligibility", unit: "boolean" },
  texas50a6: { label: "Texas 50(a)(6)", unit: "boolean" },
  hudReo: { label: "HUD REO", unit: "boolean" },
  existingAgencyLoan: { label: "Existing Loan Agency", unit: "enum" },
  programProvider: { label: "Loan Type", unit: "enum" },
  loanPurpose: { label: "Loan Purpose", unit: "enum" },
  loanAmount: { label: "Loan Amount", unit: "dollars" },
  termMonths: { label: "Loan Term", unit: "months" },
  rateType: { label: "Rate Type", unit: "enum" },
  ltvPercent: { label: "LTV", unit: "percent" },
  cltvPercent: { label: "CLTV", unit: "percent" },
  dtiPercent: { label: "DTI", unit: "percent" },
  creditScoreModel: { label: "Credit Score Model", unit: "enum" },
  qualifyingCreditScore: { label: "Qualifying Credit Score", unit: "score" },
  occupancy: { label: "Occupancy", unit: "enum" },
  highBalance: { label: "High Balance", unit: "boolean" },
  productProgram: { label: "Product Program", unit: "enum" },
  interestOnly: { label: "Interest Only", unit: "boolean" },
  armFixedMonths: { label: "Initial Fixed ARM Period", unit: "months" },
  state: { label: "Property State", unit: "input" },
  county: { label: "Property County", unit: "input" },
  loanLimitYear: { label: "Conventional Loan Limit Year", unit: "number" },
  propertyType: { label: "Property Type", unit: "input" },
  numberOfUnits: { label: "Number of Units", unit: "input" },
  detachedCondo: { label: "Detached Condo", unit: "input" },
  nonWarrantableCondo: { label: "Non-Warrantable Condo", unit: "input" },
  subordinateFinancing: { label: "Subordinate Financing", unit: "input" },
  hcltvPercent: { label: "HCLTV", unit: "input" },
  maximumLtvPercent: { label: "Maximum LTV / CLTV / HCLTV", unit: "input" },
  escrowWaived: { label: "Escrow Waiver", unit: "input" },
  amiPercent: { label: "Income as % of AMI", unit: "input" },
  highCostArea: { label: "High-Cost Area", unit: "input" },
  firstTimeBuyer: { label: "First-Time Homebuyer", unit: "input" },
  aus: { label: "AUS", unit: "input" },
  selfEmployed: { label: "Self-Employment", unit: "input" },
  selfEmploymentMonths: { label: "Self-Employment History (Months)", unit: "input" },
  dscr: { label: "DSCR", unit: "input" },
  shortTermRental: { label: "Short-Term Rental", unit: "input" },
  documentation: { label: "Income Documentation", unit: "input" },
  prepaymentMonths: { label: "Prepayment Penalty Period", unit: "input" },
  prepaymentType: { label: "Prepayment Penalty Type", unit: "input" },
  temporaryBuydown: { label: "Temporary Buydown", unit: "input" },
  foreignNational: { label: "Foreign National", unit: "input" },
  itin: { label: "ITIN", unit: "input" },
  noCreditScore: { label: "No Credit Score", unit: "input" },
  noCreditEvent: { label: "Credit Event", unit: "boolean" },
  creditEventMonths: { label: "Months Since Credit Event", unit: "input" },
  forbearanceMonths: { label: "Months Since Forbearance", unit: "input" },
  cashOutAmount: { label: "Cash-Out Amount", unit: "input" },
  cashOutPurpose: { label: "Cash-Out Purpose", unit: "input" },
  delayedFinancing: { label: "Delayed Financing", unit: "input" },
  fitsAgencyGuidelines: { label: "Fits Agency Guidelines", unit: "input" },
  existingInvestorBorrower: { label: "Existing Investor Borrower", unit: "input" },
  currentServicerNmlsId: { label: "Current Servicer NMLS ID", unit: "input" },
  compassCredit: { label: "Compass Credit", unit: "input" },
  titleAcceptance: { label: "Title Acceptance", unit: "input" },
  purchasePlus: { label: "Purchase Plus", unit: "input" },
  homePath: { label: "HomePath Property", unit: "input" },
  preferredTitleProvider: { label: "Preferred Title Provider", unit: "input" },
  loanAmountException: { label: "Loan Amount Exception", unit: "input" },
  paceLienPayoff: { label: "PACE / HERO / Solar Lien Payoff", unit: "input" },
  specPay: { label: "SpecPay", unit: "input" },
  noteRatePercent: { label: "Note Rate", unit: "input" },
  lenderPaidMi: { label: "Lender-Paid Mortgage Insurance", unit: "boolean" },
  lienPosition: { label: "Lien Position", unit: "enum" },
};

/**
 * What a user may answer directly on a scenario, in the order in which the questions are shown. Every other fact has
 * its own control on the loan, so that one value never has two authorities.
 */
export const SUPPLEMENTAL_PRICING_FIELDS = [
  "uwmLoanShield",
  "uwmTempBuydown25",
  "financedPropertyCount",
  "dutyToServe",
  "texas50a6",
  "hudReo",
  "existingAgencyLoan",
  "nonWarrantableCondo",
  "amiPercent",
  "firstTimeBuyer",
  "selfEmployed",
  "selfEmploymentMonths",
  "shortTermRental",
  "documentation",
  "temporaryBuydown",
  "foreignNational",
  "itin",
  "noCreditScore",
  "noCreditEvent",
  "creditEventMonths",
  "forbearanceMonths",
  "cashOutAmount",
  "cashOutPurpose",
  "delayedFinancing",
  "fitsAgencyGuidelines",
  "existingInvestorBorrower",
  "currentServicerNmlsId",
  "compassCredit",
  "titleAcceptance",
  "purchasePlus",
  "homePath",
  "preferredTitleProvider",
  "loanAmountException",
  "paceLienPayoff",
  "specPay",
  "lenderPaidMi",
] as const satisfies readonly PricingFact[];

/**
 * Narrower than PricingFact, because the list is declared with "as const satisfies": its names
 * stay literal while each is still checked to be a fact. Annotating the list as PricingFact[]
 * instead would widen this type to all facts.
 */
export type SupplementalPricingField = (typeof SUPPLEMENTAL_PRICING_FIELDS)[number];

/**
 * Typed as a set of plain strings so that it can be asked about text of unknown origin; a set
 * typed by the field names would accept only names already proven to be in it.
 */
const supplementalFields: ReadonlySet<string> = new Set(SUPPLEMENTAL_PRICING_FIELDS);

/**
 * Narrows a name from outside to a field that a user may answer directly. Being a pricing fact
 * isn't enough: "amiPercent" passes, while "dscr" and "noteRatePercent" are facts and still fail.
 * The match is exact, including upper and lower case.
 */
export function isSupplementalPricingField(field: string): field is SupplementalPricingField {
  return supplementalFields.has(field);
}

/**
 * Configuration is set by the scenario's own controls and never assumed. An assumption fills a fact that nobody gave.
 * A fact that isn't listed stays unknown until there is evidence: no other default is ever put in its place.
 */
export const PRICING_INPUT_POLICY = {
  armFixedMonths: { kind: "configuration" },
  compassCredit: { kind: "assumption", value: false },
  escrowWaived: { kind: "configuration" },
  existingInvestorBorrower: { kind: "assumption", value: false },
  foreignNational: { kind: "assumption", value: false },
  interestOnly: { kind: "configuration" },
  itin: { kind: "assumption", value: false },
  nonWarrantableCondo: { kind: "assumption", value: false },
  prepaymentMonths: { kind: "configuration" },
  prepaymentType: { kind: "configuration" },
  rateType: { kind: "configuration" },
  shortTermRental: { kind: "assumption", value: false },
  specPay: { kind: "assumption", value: false },
  temporaryBuydown: { kind: "assumption", value: "none" },
  termMonths: { kind: "configuration" },
} as const satisfies {
  /**
   * Binds each assumed value to the type of its own fact: temporaryBuydown may be assumed "none",
   * but false there wouldn't compile. The question mark lets facts be absent from the policy,
   * which is how they stay unknown.
   */
  [Fact in PricingFact]?: { kind: "configuration" } | { kind: "assumption"; value: PricingInputs[Fact] };
};

/** Fills the assumed facts that nothing else gives. A present false, zero or empty text is an answer and stays. */
export function withPricingAssumptions(facts: PricingInputs): PricingInputs {
  // The caller's object is left as it was. A shallow copy is enough, since the validator allows
  // only text, numbers and booleans as facts, nothing nested.
  const result = { ...facts };
  // Object.entries gives the keys back as plain strings, hence the cast below. The order of the
  // policy doesn't matter, as each entry reads and writes only its own fact.
  for (const [fact, policy] of Object.entries(PRICING_INPUT_POLICY)) {
    // A key that is present but undefined counts as missing, too. Given itin true and specPay
    // undefined, itin stays true, specPay becomes false and temporaryBuydown becomes "none",
    // whereas a missing termMonths is skipped as configuration and remains missing.
    if (policy.kind === "assumption" && result[fact as PricingFact] === undefined)
      Object.assign(result, { [fact]: policy.value });
  }
  // For an empty input this holds eight facts: seven that are false and temporaryBuydown "none".
  // Nothing in it marks which facts were assumed, so a caller who must tell them from given
  // answers has to keep the original. Running it again changes nothing.
  return result;
}
