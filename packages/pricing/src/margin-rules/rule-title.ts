import { sameValue } from "@velto/utils/same-value";
import type { MarginRule } from "../margin";
import { conditionSummary } from "./condition-summary";
import { parseLoanConditionText } from "./condition-text/parse";
import type { MarginRuleCondition } from "./stored-condition";

/** "Is any of Texas" says no more than "is Texas". */
function plain(condition: MarginRuleCondition) {
  const { operator } = condition;
  const value = "value" in condition ? condition.value : undefined;
  if (!Array.isArray(value) || value.length !== 1) return condition;
  return { ...condition, value: value[0], operator: operator === "in" ? "eq" : "neq" };
}

/**
 * What loan officers read beside the price: the words in which the rule was described, as long as they hold. Once the rule
 * was corrected, "add 2 points" would stand beside a quarter of a point: its conditions are named instead.
 */
export function ruleTitle({ title, action, conditions }: Pick<MarginRule, "title" | "action" | "conditions">): string {
  const said = parseLoanConditionText(title);
  const { type, amount, unit } = said.action;
  // "Improve pricing by $500" names an amount, though its other words aren't understood.
  const isOtherAction =
    amount.value !== null &&
    (amount.value !== action.amount ||
      (unit.value ?? action.unit) !== action.unit ||
      (type.value ?? action.type) !== action.type);
  const areOthers = said.conditions && !sameValue(said.conditions.map(plain), conditions.map(plain));
  return isOtherAction || areOthers ? conditionSummary(conditions) : title;
}
