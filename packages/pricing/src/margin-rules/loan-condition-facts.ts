import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import type { PredicateFacts } from "@velto/predicates/evaluate";
import { attempt } from "../pricing-facts";
import { loanPredicates } from "./loan-predicates";
import type { MarginRuleCondition } from "./stored-condition";

/** A loan's facts for the conditions of margin rules and fees: states in lower case, the estimated value. */
export function loanConditionFacts(
  facts: PricingInputs,
  property: { estimatedValueAmountCents?: number | undefined } | undefined,
): PredicateFacts {
  const value = property?.estimatedValueAmountCents;
  return {
    values: {
      "loan.amount": facts.loanAmount ?? null,
      "loan.mortgageType": facts.programProvider ?? null,
      "loan.occupancy": facts.occupancy ?? null,
      "loan.purpose": facts.loanPurpose ?? null,
      "loan.qualifyingCreditScore": facts.qualifyingCreditScore ?? null,
      "property.estimatedValue": value === undefined ? null : value / 100,
      "property.state": facts.state?.toLowerCase() ?? null,
    },
  };
}

/**
 * Whether all of them hold. A condition on an unknown fact doesn't, nor one that can't be read: an invalid condition
 * must not keep the loan from opening.
 */
export const conditionsHold = (conditions: readonly MarginRuleCondition[], facts: PredicateFacts): boolean =>
  conditions.every((condition) => {
    const evaluated = attempt(() => loanPredicates.evaluate(condition, facts));
    return "result" in evaluated && evaluated.result.outcome === "matched";
  });
