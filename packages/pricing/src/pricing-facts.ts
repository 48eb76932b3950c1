import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { resolveLoanScenarioFacts } from "@velto/loan/scenarios/facts";
import type { ScenarioFacts, ScenarioSource } from "@velto/loan/scenarios/types";
import { RuleError } from "@velto/utils/rule-error";
import { loanLimitFacts } from "./eligibility";

/** Facts as the investors' rules read them, with what the county's limits tell. Throws as the resolver does. */
export function pricingFacts(source: ScenarioSource): ScenarioFacts {
  const resolved = resolveLoanScenarioFacts(source);
  Object.assign(resolved.facts, loanLimitFacts(resolved.facts));
  return resolved;
}

/**
 * The result, or the reason for the failure in a sentence for the loan officer. A page has to open although the loan's
 * terms contradict each other: they are repaired there.
 */
export function attempt<Result>(work: () => Result): { result: Result } | { fault: string } {
  try {
    return { result: work() };
  } catch (error) {
    return { fault: error instanceof RuleError ? error.message : "Review the loan's terms and its property details." };
  }
}

/** A figure, or nothing while it can't be worked out, as an FHA premium without the property's value. */
function figure(calculate: (() => number | undefined) | undefined): number | undefined {
  const outcome = attempt(() => calculate?.());
  return "result" in outcome ? outcome.result : undefined;
}

/**
 * The facts at one note rate. Debts and rent are measured against the payment, so every offered rate has ratios of its
 * own: judged by the saved rate alone, a loan that qualifies on rent would never see a first one.
 */
export function factsAtRate({ facts, calculateDtiPercent, calculateDscr }: ScenarioFacts, rate: number): PricingInputs {
  return Object.assign({}, facts, {
    noteRatePercent: rate,
    dtiPercent: figure(() => calculateDtiPercent(rate)),
    dscr: figure(calculateDscr && (() => calculateDscr(rate))),
  });
}
