import { LOCALE } from "@velto/utils/locale";
import { wholeDollarText } from "@velto/utils/money";
import type { MarginRuleCondition } from "./stored-condition";
import { operatorLabels, optionLabels } from "./condition-labels";
import { loanPredicates } from "./loan-predicates";

const plain = new Intl.NumberFormat(LOCALE);

/** "Loan Amount is greater than $200,000 and Mortgage Type is FHA". */
export function conditionSummary(conditions: readonly MarginRuleCondition[]): string {
  return conditions.map(summarize).join(" and ") || "All Loans";
}

function summarize(condition: MarginRuleCondition): string {
  const { field, operator } = condition;
  const { label, unit } = loanPredicates.definition.fields[field]!;
  const format = (value: string | number) => {
    if (typeof value === "string") return optionLabels[field]?.[value] ?? value;
    return unit === "dollars" ? wholeDollarText(value) : plain.format(value);
  };
  const words = [label, operatorLabels[operator].toLowerCase()];
  if ("value" in condition) {
    const { value } = condition;
    const separator = operator === "between" ? " and " : ", ";
    words.push(Array.isArray(value) ? value.map(format).join(separator) : format(value));
  }
  return words.join(" ");
}
