import { type MarginRuleCondition, vMarginRuleConditions } from "./stored-condition";
import { accepts } from "@velto/utils/check";
import { loanPredicates } from "./loan-predicates";
import { RuleError } from "@velto/utils/rule-error";

/** Returns the conditions unchanged when each of them can be stored and evaluated; otherwise throws. */
export function parseMarginRuleConditions(input: unknown): MarginRuleCondition[] {
  if (!accepts(vMarginRuleConditions, input))
    throw new RuleError("Choose valid loan fields, operators, and values for each condition.");
  for (const expression of input) loanPredicates.parse({ version: 1, expression });
  return input;
}
