import { conformingLimits } from "@velto/compliance/loan-limits/conforming-limits";
import type { PricingFact, PricingInputs } from "@velto/definitions/pricing-inputs";
import type { FactValue, GuidelineSource, InvestorProduct } from "./types";
import { evaluateRule, type Evaluation } from "./utils";

/** The verdict of one rule on a loan. */
interface RuleOutcome {
  id: string;
  /** Open while facts are missing that decide it. */
  result: "holds" | "fails" | "open";
  /** The sentence that the loan officer reads when the rule fails. */
  message: string;
  /** Rules of an investor's guidelines name their source, those on the product's structure have none. */
  source?: GuidelineSource | undefined;
  missingFacts: readonly PricingFact[];
}

export interface ProductEligibility {
  /** "notPriceable": the catalog holds no rules for the product, which is no promise that the investor takes the loan. */
  status: "eligible" | "needsFacts" | "ineligible" | "notPriceable";
  /** The facts with the product's own loan type and program. */
  inputs: PricingInputs;
  outcomes: readonly RuleOutcome[];
}

/**
 * Whether the investor takes this loan as the given product. Loan type and program are the product's own, for a loan
 * officer chooses them with the product: of its programs the first counts under which the fewest rules fail.
 */
export function evaluateInvestorProduct(product: InvestorProduct, facts: PricingInputs): ProductEligibility {
  if (product.eligibility.length === 0) return { status: "notPriceable", inputs: facts, outcomes: [] };
  const [programProvider = facts.programProvider] = requiredValues(product, "programProvider");
  const evaluated = requiredValues(product, "productProgram").map((productProgram) => {
    const inputs = Object.assign({}, facts, { programProvider, productProgram }) as PricingInputs;
    const outcomes = evaluateRules(product, inputs);
    return { inputs, outcomes, failed: outcomes.filter(({ result }) => result === "fails").length };
  });
  const fewest = Math.min(...evaluated.map(({ failed }) => failed));
  const { inputs, outcomes, failed } = evaluated.find((one) => one.failed === fewest)!;
  const isOpen = outcomes.some(({ result }) => result === "open");
  return { status: failed > 0 ? "ineligible" : isOpen ? "needsFacts" : "eligible", inputs, outcomes };
}

/** Why the product is out of the question. */
export const reasonsOf = ({ outcomes }: Pick<ProductEligibility, "outcomes">): string[] =>
  outcomes.filter(({ result }) => result === "fails").map(({ message }) => message);

/** The facts that have to be entered before the product can be decided. */
export const missingFactsOf = ({ outcomes }: Pick<ProductEligibility, "outcomes">): PricingFact[] => [
  ...new Set(outcomes.flatMap(({ missingFacts }) => missingFacts)),
];

/** The values that rules on this fact alone accept. */
function requiredValues({ eligibility }: InvestorProduct, field: PricingFact): readonly FactValue[] {
  for (const { condition } of eligibility) {
    if (!("field" in condition) || condition.field !== field) continue;
    if (condition.op === "in") return condition.values;
    if (condition.op === "eq") return [condition.value];
  }
  return [];
}

function evaluateRules(product: InvestorProduct, inputs: PricingInputs): RuleOutcome[] {
  const outcomes = product.eligibility.map((rule) => outcomeOf(rule, evaluateRule(rule, inputs), inputs));
  if (!dependsOnLimits(product)) return outcomes;
  const limit = limitRule(inputs);
  if (limit) outcomes.push(outcomeOf(limit, withinCountyLimit(inputs), inputs));
  if ((inputs.numberOfUnits ?? 1) > MOST_UNITS) outcomes.push(TOO_MANY_UNITS);
  const isUnsaleable = inputs.nonWarrantableCondo && inputs.programProvider === "conventional";
  // Some investors say so themselves.
  if (isUnsaleable && !outcomes.some(({ message }) => message === NON_WARRANTABLE.message))
    outcomes.push(NON_WARRANTABLE);
  return outcomes;
}

/** Larger houses have no limits, so the question whether their balance is high has no answer. */
const MOST_UNITS = 4;
const TOO_MANY_UNITS: RuleOutcome = {
  id: "unit-count",
  result: "fails",
  message: "Select a property with 1 to 4 units.",
  missingFacts: [],
};

/** The agencies buy no loans on condos in projects that they don't warrant, from any investor. */
const NON_WARRANTABLE: RuleOutcome = {
  id: "warrantable",
  result: "fails",
  message: "Select the non-warrantable condo program for this property.",
  missingFacts: [],
};

type Rule = Pick<RuleOutcome, "id" | "message" | "source">;

/** Member by member: one scenario asks for thousands of them, and copying a rule takes ten times as long. */
function outcomeOf(
  rule: Rule,
  { matches, missingFacts }: Pick<Evaluation, "matches" | "missingFacts">,
  inputs: PricingInputs,
): RuleOutcome {
  return {
    id: rule.id,
    message: rule.message,
    source: rule.source,
    result: matches === null ? "open" : matches ? "holds" : "fails",
    missingFacts: missingFacts.length === 0 ? missingFacts : missingFacts.flatMap((fact) => askedFor(fact, inputs)),
  };
}

/** The high balance isn't entered: it follows from the property's county and units, which are asked for instead. */
function askedFor(fact: PricingFact, inputs: PricingInputs): PricingFact[] {
  if (fact !== "highBalance") return [fact];
  return (["loanAmount", "state", "numberOfUnits"] as const).filter((source) => inputs[source] === undefined);
}

/**
 * Conventional products that tell standard from high balances end at the county's limit; the others are jumbo loans, made
 * for larger amounts. FHA's own limits are nowhere higher, but for the places where both begin higher.
 */
function limitRule({ programProvider, state }: PricingInputs): Rule | undefined {
  if (programProvider === "conventional")
    return { id: "county-limit", message: "The loan amount exceeds the county's conforming limit." };
  if (programProvider === "fha" && !HIGHER_FHA_LIMITS.has(state ?? ""))
    return { id: "county-limit", message: "The loan amount exceeds the county's FHA limit." };
  return undefined;
}

/** Whether the product is for standard balances only, or for high ones only. */
export const dependsOnLimits = (product: InvestorProduct): boolean => requiredValues(product, "highBalance").length > 0;

const HIGHER_FHA_LIMITS = new Set(["AK", "GU", "HI", "VI"]);

/** The investors' rules only ask whether a balance is high, not where high balances end. */
function withinCountyLimit(facts: PricingInputs): Pick<Evaluation, "matches" | "missingFacts"> {
  const { loanAmount } = facts;
  const limits = limitsOf(facts);
  if (!limits || loanAmount === undefined || loanAmount <= limits.base) return { matches: true, missingFacts: [] };
  const missingFacts = LIMIT_FACTS.filter((fact) => facts[fact] === undefined);
  if (missingFacts.length > 0) return { matches: null, missingFacts };
  // A county that isn't in the table counts as missing.
  if (limits.county === undefined) return { matches: null, missingFacts: ["county"] };
  return { matches: loanAmount <= limits.county, missingFacts };
}

/** For jumbo loans, which begin where conforming ones end. */
export const exceedsCountyLimit = (facts: PricingInputs): boolean => withinCountyLimit(facts).matches === false;

const LIMIT_FACTS = ["state", "county", "numberOfUnits"] as const satisfies PricingFact[];

export function limitsOf({ state, county, numberOfUnits = 1, loanLimitYear = Infinity }: PricingInputs) {
  return conformingLimits({ state, county }, numberOfUnits, loanLimitYear);
}

/**
 * FHA has limits of its own, which follow from the county's prices. Only where conforming limits are raised are both the
 * same: elsewhere nobody here knows how far below them FHA's end.
 */
export function openFhaLimit(facts: PricingInputs): number | undefined {
  const { programProvider, loanAmount = 0, state = "" } = facts;
  const limits = limitsOf(facts);
  if (programProvider !== "fha" || !limits || HIGHER_FHA_LIMITS.has(state)) return undefined;
  const isRaised = limits.county !== undefined && limits.county > limits.base;
  return isRaised || loanAmount <= limits.lowestFha ? undefined : limits.lowestFha;
}

/** Limits never fall: only what lies above an older year's base may be judged otherwise by those still to come. */
export function olderLimitsNote(facts: PricingInputs): string | undefined {
  const { loanAmount = 0, loanLimitYear = 0 } = facts;
  const limits = limitsOf(facts);
  if (!limits || loanLimitYear <= limits.year || loanAmount <= limits.base) return undefined;
  return `The loan limits of ${loanLimitYear} aren't known here yet. Those of ${limits.year} are used.`;
}

/** What the published limits tell about a loan. */
export function loanLimitFacts(facts: PricingInputs): Pick<PricingInputs, "highBalance" | "highCostArea"> {
  const limits = limitsOf(facts);
  if (!limits) return {};
  const { base, county } = limits;
  const highBalance = facts.loanAmount === undefined ? undefined : facts.loanAmount > base;
  // More units and some states only raise the limit: below that of one unit anywhere, neither has to be known.
  const isOpen = highBalance && (facts.numberOfUnits === undefined || facts.state === undefined);
  return {
    highBalance: isOpen ? undefined : highBalance,
    highCostArea: county === undefined ? undefined : county > base,
  };
}
