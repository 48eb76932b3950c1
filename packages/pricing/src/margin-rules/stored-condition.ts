import { type GenericValidator, type Infer, v } from "convex/values";
import { literals } from "convex-helpers/validators";
import { vProgramProvider, vRefiOrPurchase } from "@velto/definitions/pricing-inputs";
import { V_UNITED_STATE } from "@velto/loan/vocabulary/applications";
import { vOccupancy } from "@velto/loan/vocabulary/loan-terms";

// One comparison of the predicate language on one field of the loan. Conditions stand in a flat list, and all of them
// must hold.
const comparison = { type: v.literal("comparison") };
const presence = literals("isMissing", "isPresent");

function enumCondition<Field extends string, Option extends GenericValidator>(field: Field, option: Option) {
  const fields = { ...comparison, field: v.literal(field) };
  return v.union(
    v.object({ ...fields, operator: literals("eq", "neq"), value: option }),
    v.object({ ...fields, operator: literals("in", "notIn"), value: v.array(option) }),
    v.object({ ...fields, operator: presence }),
  );
}

function numberCondition<Field extends string>(field: Field) {
  const fields = { ...comparison, field: v.literal(field) };
  return v.union(
    v.object({ ...fields, operator: literals("eq", "neq", "gt", "gte", "lt", "lte"), value: v.number() }),
    v.object({ ...fields, operator: literals("in", "notIn", "between"), value: v.array(v.number()) }),
    v.object({ ...fields, operator: presence }),
  );
}

export const vMarginRuleCondition = v.union(
  ...enumCondition("loan.mortgageType", vProgramProvider).members,
  ...enumCondition("loan.purpose", vRefiOrPurchase).members,
  ...enumCondition("loan.occupancy", vOccupancy).members,
  ...enumCondition("property.state", V_UNITED_STATE).members,
  ...numberCondition("loan.amount").members,
  ...numberCondition("loan.qualifyingCreditScore").members,
  ...numberCondition("property.estimatedValue").members,
);
export type MarginRuleCondition = Infer<typeof vMarginRuleCondition>;

export const vMarginRuleConditions = v.array(vMarginRuleCondition);
