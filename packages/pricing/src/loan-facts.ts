import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { studentPaymentCents } from "@velto/loan/debts/debt-kinds";
import { withEstimatedTerms } from "@velto/loan/scenarios/estimated-terms";
import { WORKS_NOT_COUNTED } from "@velto/loan/scenarios/values";
import type { ScenarioSource, ScenarioTerms } from "@velto/loan/scenarios/types";
import type { InternalProductAssertions } from "./internal-products";
import { loanTypeOf, termsWithProduct } from "./loan-type";
import { type Margin, marginOf } from "./margin";
import { loanConditionFacts } from "./margin-rules/loan-condition-facts";
import { attempt, factsAtRate, pricingFacts } from "./pricing-facts";
import type { PricingRequest } from "./shelf";

/** A loan as it would be with products of one type. */
export interface LoanFacts {
  facts: PricingInputs;
  noteAmount: number | undefined;
  atRate: (rate: number) => PricingInputs;
  /** Dollars a month, with taxes and insurance. */
  paymentAt: (rate: number) => number | undefined;
  /** The company's margin on a price, by the mortgage type that an investor product has. */
  marginFor: (provider: PricingInputs["programProvider"]) => Margin;
}

export type FactsOfType = (
  product: InternalProductAssertions,
  isChosen: boolean,
) => { result: LoanFacts } | { fault: string };

const remembered = <Key, Value>(find: (key: Key) => Value): ((key: Key) => Value) => {
  const known = new Map<Key, Value>();
  return (key) => {
    if (!known.has(key)) known.set(key, find(key));
    return known.get(key)!;
  };
};

/** Products of one loan type and term share the loan's facts. */
export function factsByType({ source, own, shelf }: PricingRequest): FactsOfType {
  const known = new Map<string, ReturnType<FactsOfType>>();
  return (product, isChosen) => {
    if (source.scenario.works) return { fault: WORKS_NOT_COUNTED };
    const { provider, program } = loanTypeOf(product, own.provider);
    // A loan gets a term that the chosen product allows. Once it is chosen, the loan's term may be changed to another
    // one.
    const { maturityTermMonths, amortizationTermMonths } = source.scenario;
    const scenario = {
      ...termsWithProduct(source.scenario, own, product),
      ...(isChosen && { maturityTermMonths, amortizationTermMonths }),
    };
    const key = `${provider} ${program} ${scenario.maturityTermMonths}`;
    const isNonQm = provider === "nonQm";
    const facts = known.get(key) ?? attempt(() => loanFacts(withTerms(source, scenario, isNonQm), shelf));
    known.set(key, facts);
    return facts;
  };
}

function loanFacts(source: ScenarioSource, { marginRules }: PricingRequest["shelf"]): LoanFacts {
  const resolved = pricingFacts(source);
  const { facts } = resolved;
  return {
    facts,
    noteAmount: resolved.noteAmount,
    atRate: remembered((rate: number) => factsAtRate(resolved, rate)),
    paymentAt: (rate) => resolved.paymentAtRate(rate)?.total,
    marginFor: remembered((programProvider) =>
      marginOf(marginRules, {
        loanAmount: facts.loanAmount ?? 0,
        facts: loanConditionFacts({ ...facts, programProvider }, source.property),
        at: source.at,
      }),
    ),
  };
}

/** The loan as it would stand with the terms: a borrower's ratios change with what a program charges. */
function withTerms(source: ScenarioSource, terms: ScenarioTerms, isNonQm: boolean): ScenarioSource {
  // The saved rate doesn't decide which rates are offered.
  const rate = terms.rate && { ...terms.rate, noteRatePercent: undefined };
  const { monthlyLiabilityAmountCents: debts, deferredStudentDebtCents: deferred = 0 } = source;
  const monthlyLiabilityAmountCents =
    debts && debts + studentPaymentCents(deferred, terms) - studentPaymentCents(deferred, source.scenario);
  return withEstimatedTerms({ ...source, monthlyLiabilityAmountCents, scenario: { ...terms, rate } }, { isNonQm });
}
