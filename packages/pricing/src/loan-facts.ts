import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { insuranceEstimateCents } from "@velto/loan/scenarios/insurance-estimate";
import type { ScenarioSource } from "@velto/loan/scenarios/types";
import type { InternalProductAssertions } from "./internal-products";
import { type LoanType, loanTypeOf, termsWithProduct } from "./loan-type";
import { type Margin, marginOf } from "./margin";
import { loanConditionFacts } from "./margin-rules/loan-condition-facts";
import { attempt, factsAtRate, pricingFacts } from "./pricing-facts";
import type { PricingRequest } from "./shelf";

/** A loan as it would be with products of one type. */
export interface LoanFacts {
  facts: PricingInputs;
  atRate: (rate: number) => PricingInputs;
  /** What the house adds to a price, by the mortgage type that an investor product has. */
  marginFor: (provider: PricingInputs["programProvider"]) => Margin;
}

export type FactsOfType = (product: InternalProductAssertions) => { result: LoanFacts } | { fault: string };

const remembered = <Key, Value>(find: (key: Key) => Value): ((key: Key) => Value) => {
  const known = new Map<Key, Value>();
  return (key) => {
    if (!known.has(key)) known.set(key, find(key));
    return known.get(key)!;
  };
};

/** Products of one loan type share the loan's facts. */
export function factsByType({ source, own, shelf }: PricingRequest): FactsOfType {
  const known = new Map<string, ReturnType<FactsOfType>>();
  return (product) => {
    const { provider, program } = loanTypeOf(product, own.provider);
    const key = `${provider} ${program}`;
    const facts = known.get(key) ?? attempt(() => loanFacts(sourceWithProduct(source, own, product), shelf));
    known.set(key, facts);
    return facts;
  };
}

function loanFacts(source: ScenarioSource, { marginRules }: PricingRequest["shelf"]): LoanFacts {
  const resolved = pricingFacts(source);
  const { facts } = resolved;
  return {
    facts,
    atRate: remembered((rate: number) => factsAtRate(resolved, rate)),
    marginFor: remembered((programProvider) =>
      marginOf(marginRules, {
        loanAmount: facts.loanAmount ?? 0,
        facts: loanConditionFacts({ ...facts, programProvider }, source.property),
        at: source.at,
      }),
    ),
  };
}

/** The scenario as it would stand with the product: a borrower's ratios change with the premium that a program charges. */
function sourceWithProduct(source: ScenarioSource, own: LoanType, product: InternalProductAssertions): ScenarioSource {
  const scenario = termsWithProduct(source.scenario, own, product);
  const isNonQm = loanTypeOf(product, own.provider).provider === "nonQm";
  const mortgageInsuranceMonthlyAmountCents =
    scenario.mortgageInsuranceMonthlyAmountCents ?? insuranceEstimateCents({ ...source, scenario }, { isNonQm });
  // The saved rate has no say in what is offered.
  const rate = scenario.rate && { ...scenario.rate, noteRatePercent: undefined };
  return { ...source, scenario: { ...scenario, mortgageInsuranceMonthlyAmountCents, rate } };
}
