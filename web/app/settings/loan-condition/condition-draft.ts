import type { LoanOperator } from "@velto/pricing/margin-rules/condition-labels";
import { operatorLabels } from "@velto/pricing/margin-rules/condition-labels";
import { loanPredicates } from "@velto/pricing/margin-rules/loan-predicates";
import { parseMarginRuleConditions } from "@velto/pricing/margin-rules/margin-rule-conditions";
import type { MarginRuleCondition } from "@velto/pricing/margin-rules/stored-condition";
import { operators, type PredicateField } from "@velto/predicates/fields";

export type LoanField = MarginRuleCondition["field"];

/** A condition that is being edited. */
export interface ConditionDraft {
  /** The row's React key, stable while everything else changes. */
  key: string;
  field?: LoanField;
  operator?: LoanOperator;
  /** As typed or chosen. */
  values: string[];
}

export const LOAN_FIELDS = Object.keys(loanPredicates.definition.fields) as LoanField[];

export const loanField = (field: LoanField): PredicateField => loanPredicates.definition.fields[field]!;

export const testsPresence = (operator: LoanOperator | undefined): boolean =>
  operator === "isMissing" || operator === "isPresent";

export const operatorsOf = (field: LoanField): LoanOperator[] =>
  operators(loanField(field)).filter((operator): operator is LoanOperator => operator in operatorLabels);

export function createConditionDraft(condition?: MarginRuleCondition): ConditionDraft {
  const value = condition && "value" in condition ? condition.value : [];
  return {
    key: crypto.randomUUID(),
    field: condition?.field,
    operator: condition?.operator ?? "eq",
    values: [value].flat().map(String),
  };
}

/** The condition as it can be stored; null while it is incomplete or invalid. */
export function parseConditionDraft({ field, operator, values }: ConditionDraft): MarginRuleCondition | null {
  if (!field || !operator) return null;
  const isNumber = loanField(field).kind === "number";
  const operands = values.map((value) => (isNumber && value.trim() !== "" ? Number(value) : value));
  const takesList = operator === "in" || operator === "notIn" || operator === "between" || operands.length !== 1;
  const value = testsPresence(operator) ? {} : { value: takesList ? operands : operands[0] };
  try {
    return parseMarginRuleConditions([{ type: "comparison", field, operator, ...value }])[0]!;
  } catch {
    return null;
  }
}

/** A change of the field removes its values, which belong to the old field. */
export const withField = (draft: ConditionDraft, field: LoanField): ConditionDraft =>
  field === draft.field ? draft : { ...draft, field, operator: "eq", values: [] };

/** Keeps the values if they suit the new operator. */
export function withOperator(draft: ConditionDraft, operator: LoanOperator): ConditionDraft {
  const next = { ...draft, operator };
  return parseConditionDraft(next) ? next : { ...next, values: [] };
}
