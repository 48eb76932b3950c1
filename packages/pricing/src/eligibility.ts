import { conformingLimits } from "@velto/compliance/loan-limits/conforming-limits";
import type { PricingFact, PricingInputs } from "@velto/definitions/pricing-inputs";
import type { FactValue, InvestorProduct } from "./types";
import { evaluateRule, type Evaluation } from "./utils";

export type ProductEligibility =
  | { status: "eligible"; inputs: PricingInputs }
  /** Nothing speaks against the product yet, but these facts decide. */
  | { status: "needsFacts"; inputs: PricingInputs; missingFacts: PricingFact[] }
  /** The sentences that the loan officer reads. */
  | { status: "ineligible"; reasons: string[] }
  /** The catalog holds no rules for the product, which is no promise that the investor takes the loan. */
  | { status: "notPriceable" };

/**
 * Whether the investor takes this loan as the given product. Loan type and program are the product's own, for a loan
 * officer chooses them with the product: `inputs` are the facts with the first program under which no rule fails.
 */
export function evaluateInvestorProduct(product: InvestorProduct, facts: PricingInputs): ProductEligibility {
  if (product.eligibility.length === 0) return { status: "notPriceable" };
  const [programProvider = facts.programProvider] = requiredValues(product, "programProvider");
  const outcomes = requiredValues(product, "productProgram").map((productProgram) =>
    evaluateRules(product, { ...facts, programProvider, productProgram } as PricingInputs),
  );
  const fewest = Math.min(...outcomes.map(({ reasons }) => reasons.length));
  const { inputs, reasons, missingFacts } = outcomes.find((outcome) => outcome.reasons.length === fewest)!;
  if (reasons.length > 0) return { status: "ineligible", reasons };
  return missingFacts.length > 0 ? { status: "needsFacts", inputs, missingFacts } : { status: "eligible", inputs };
}

/** The values among which a rule on this fact alone lets choose. */
function requiredValues({ eligibility }: InvestorProduct, field: PricingFact): readonly FactValue[] {
  for (const { condition } of eligibility) {
    if (!("field" in condition) || condition.field !== field) continue;
    if (condition.op === "in") return condition.values;
    if (condition.op === "eq") return [condition.value];
  }
  return [];
}

function evaluateRules(product: InvestorProduct, inputs: PricingInputs) {
  const reasons: string[] = [];
  const missingFacts = new Set<PricingFact>();
  const take = (message: string, result: Pick<Evaluation, "matches" | "missingFacts">) => {
    if (result.matches === false) reasons.push(message);
    for (const fact of result.missingFacts) missingFacts.add(fact);
  };
  for (const rule of product.eligibility) take(rule.message, evaluateRule(rule, inputs));
  if (isConforming(product, inputs))
    take("The loan amount exceeds the county's conforming limit.", withinCountyLimit(inputs));
  return { inputs, reasons, missingFacts: [...missingFacts] };
}

/** Conventional products that tell standard from high balances; the others are jumbo loans, made for larger amounts. */
function isConforming(product: InvestorProduct, { programProvider }: PricingInputs): boolean {
  return programProvider === "conventional" && requiredValues(product, "highBalance").length > 0;
}

/** The investors' rules only ask whether a balance is high, not where high balances end. */
function withinCountyLimit(facts: PricingInputs): Pick<Evaluation, "matches" | "missingFacts"> {
  const { loanAmount } = facts;
  const limits = limitsOf(facts);
  if (!limits || loanAmount === undefined || loanAmount <= limits.base) return { matches: true, missingFacts: [] };
  const missingFacts = LIMIT_FACTS.filter((fact) => facts[fact] === undefined);
  if (missingFacts.length > 0) return { matches: null, missingFacts };
  // A county that no table knows is as good as none.
  if (limits.county === undefined) return { matches: null, missingFacts: ["county"] };
  return { matches: loanAmount <= limits.county, missingFacts };
}

const LIMIT_FACTS = ["state", "county", "numberOfUnits"] as const satisfies PricingFact[];

function limitsOf({ state, county, numberOfUnits = 1, loanLimitYear = Infinity }: PricingInputs) {
  return conformingLimits({ state, county }, numberOfUnits, loanLimitYear);
}

/** What the published limits tell about a loan. */
export function loanLimitFacts(facts: PricingInputs): Pick<PricingInputs, "highBalance" | "highCostArea"> {
  const limits = limitsOf(facts);
  if (!limits) return {};
  const { base, county } = limits;
  const highBalance = facts.loanAmount === undefined ? undefined : facts.loanAmount > base;
  return {
    // More units only raise the limit, so a loan below that of one unit needs no count.
    highBalance: highBalance && facts.numberOfUnits === undefined ? undefined : highBalance,
    highCostArea: county === undefined ? undefined : county > base,
  };
}
