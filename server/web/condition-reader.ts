import type { ConditionClause } from "@velto/pricing/margin-rules/condition-text/clause";
import type { LoanConditionParse } from "@velto/pricing/margin-rules/condition-text/parse";
import type { LoanConditionPredictions } from "@velto/pricing/margin-rules/condition-text/predictions";

/** Is asked for the open parts of a reading; its answer is checked before anybody uses it. */
export type ConditionReader = (reading: LoanConditionParse) => Promise<unknown>;

/** In the sandbox a table of words stands in for a language model; nobody else is connected. */
export const conditionReader = (): ConditionReader | null => (process.env["SANDBOX"] === "1" ? readByWords : null);

type Field = NonNullable<ConditionClause["field"]["value"]>;
type Operator = NonNullable<ConditionClause["operator"]["value"]>;

const FIELDS: readonly [RegExp, Field][] = [
  [/\bscores?\b|\bcredit\b/i, "loan.qualifyingCreditScore"],
  [/\b(?:price|value|worth|appraisal)\b/i, "property.estimatedValue"],
  [/\b(?:balance|size|borrowed|amount)\b/i, "loan.amount"],
];
const OPERATORS: readonly [RegExp, Operator][] = [
  [/\b(?:bigger|larger|higher|beyond|past)\b/i, "gt"],
  [/\b(?:smaller|lower|worse|beneath)\b/i, "lt"],
];
const ACTIONS: readonly [RegExp, "improve" | "worsen"][] = [
  [/\b(?:worsen|hike|penali[sz]e)\b/i, "worsen"],
  [/\b(?:improve|better|reward|waive)\b/i, "improve"],
];

/** One sure answer; none where the words speak for several. */
function guess<Value>(text: string, words: readonly [RegExp, Value][]) {
  const found = words.filter(([pattern]) => pattern.test(text));
  return found.length === 1 ? [{ value: found[0]![1], probability: 0.95, confidence: 0.9 }] : [];
}

const readByWords = async ({ clauses, action, actionText }: LoanConditionParse): Promise<LoanConditionPredictions> => {
  const read = clauses.map(({ id, text, evaluation }) => ({
    id,
    field: evaluation.field ? guess(text, FIELDS) : [],
    operator: evaluation.operator ? guess(text, OPERATORS) : [],
  }));
  const [only] = read.length === 1 ? read : [];
  return {
    field: only?.field ?? [],
    operator: only?.operator ?? [],
    actionType: action.evaluation.type ? guess(actionText, ACTIONS) : [],
    clauses: read,
  };
};
