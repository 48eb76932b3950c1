import type { ConditionClause } from "@velto/pricing/margin-rules/condition-text/clause";
import { type ConditionDraft, operatorsOf } from "../loan-condition/condition-draft";

/** A row created from one clause of the text. */
export interface GeneratedRow {
  clauseId: string;
  key: string;
  text: string;
}

/** An unchanged clause keeps its row, wherever it moves. A changed clause takes the first row left over. */
export function reconcileGeneratedRows(
  previous: readonly GeneratedRow[],
  clauses: readonly Pick<ConditionClause, "id" | "text">[],
): GeneratedRow[] {
  const free = [...previous];
  const take = (index: number) => (index === -1 ? undefined : free.splice(index, 1)[0]);
  const kept = clauses.map(({ text }) => take(free.findIndex((row) => row.text === text)));
  return clauses.map(({ id, text }, index) => {
    const row = kept[index] ?? free.shift();
    return { clauseId: id, text, key: row?.key ?? crypto.randomUUID() };
  });
}

/** Fills in only what the text says for certain. The member fills in the rest. */
export function draftOfClause(key: string, clause: ConditionClause | undefined): ConditionDraft {
  const field = clause?.field.state === "resolved" ? (clause.field.value ?? undefined) : undefined;
  const operator = clause?.operator.state === "resolved" ? (clause.operator.value ?? undefined) : undefined;
  const suits = operator && (!field || operatorsOf(field).includes(operator));
  const values = clause && clause.value.state !== "invalid" ? clause.values : [];
  return { key, field, operator: suits ? operator : undefined, values };
}
