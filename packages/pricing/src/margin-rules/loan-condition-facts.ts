import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import type { PredicateFacts } from "@velto/predicates/evaluate";
import { attempt } from "../pricing-facts";
import { loanPredicates } from "./loan-predicates";
import type { MarginRuleCondition } from "./stored-condition";

/** The loan as conditions of margin rules and fees read it: states in lower case, the value that was estimated. */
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

/** All of them have to hold. What isn't known of the loan doesn't, nor does what can't be read: the loan has to open. */
export const conditionsHold = (conditions: readonly MarginRuleCondition[], facts: PredicateFacts): boolean =>
  conditions.every((condition) => {
    const evaluated = attempt(() => loanPredicates.evaluate(condition, facts));
    return "result" in evaluated && evaluated.result.outcome === "matched";
  });
