import { z } from "zod";
import type { LoanOperator } from "../condition-labels";
import { loanPredicates } from "../loan-predicates";
import type { LoanField } from "./fields";
import { operatorDescriptions } from "./operators";

const share = z.number().min(0).max(1).nullable();
const entries = <Value extends z.ZodType>(value: Value) =>
  z.array(z.object({ value: value.nullable(), probability: share, confidence: share }));

const field = entries(z.enum(Object.keys(loanPredicates.definition.fields) as [LoanField, ...LoanField[]]));
const operator = entries(z.enum(Object.keys(operatorDescriptions) as [LoanOperator, ...LoanOperator[]]));

/** Predictions come from a language model: none is used before this schema accepts it. */
export const loanConditionPredictionsSchema = z.object({
  field,
  operator,
  actionType: entries(z.enum(["improve", "worsen"])).optional(),
  actionAmount: entries(z.string()).optional(),
  clauses: z.array(z.object({ id: z.string(), field, operator })).optional(),
});

export type LoanConditionPredictions = z.infer<typeof loanConditionPredictionsSchema>;
