import { PROGRAM_PROVIDERS } from "@velto/definitions/loan-definitions";
import { z } from "zod";

// An investor's loan program as data. The document is a flat graph: a node names the nodes it uses by their ids, and
// every rule and price names the cell or page it was read from. These schemas check shapes; whether a named node
// exists, fits and forms no cycle is checked where a definition is evaluated.

const key = z.string().min(1).max(200);
const finite = z.number();
const positiveInteger = z.int().min(1);

export const unitSchema = z.enum([
  "scalar",
  "score",
  "dollars",
  "percent",
  "points",
  "months",
  "days",
  "count",
  "ratio",
]);

export const numericBindings = [
  "creditScore",
  "loanAmount",
  "propertyValue",
  "ltv",
  "dti",
  "noteRate",
  "lockDays",
  "termMonths",
  "amortizationMonths",
  "interestOnlyMonths",
  "monthlyRent",
  "monthlyHousingExpenses",
  "monthlyIncome",
  "monthlyDebt",
  "reservesMonths",
  "unitCount",
] as const;

const inputFields = { key, label: z.string().min(1).max(160), description: z.string().max(2000) };

/** An input bound to a fact of the loan takes its answer from there; one without a binding must be answered. */
export const inputDefinitionSchema = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("number"),
    ...inputFields,
    binding: z.enum(numericBindings).nullable(),
    minimum: finite.nullable(),
    maximum: finite.nullable(),
    unit: unitSchema,
  }),
  z.object({
    type: z.literal("boolean"),
    ...inputFields,
    binding: z.enum(["interestOnly", "hasPrepaymentPenalty"]).nullable(),
  }),
  z.object({
    type: z.literal("enum"),
    ...inputFields,
    binding: z
      .enum(["occupancy", "loanPurpose", "propertyType", "state", "channel", "rateType", "creditScoreModel"])
      .nullable(),
    options: z.array(z.string().min(1).max(100)).min(1).max(100),
  }),
  z.object({ type: z.literal("date"), ...inputFields, binding: z.enum(["evaluationDate"]).nullable() }),
]);

export const numberExpressionSchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("constant"), id: key, value: finite, unit: unitSchema }),
  z.object({ kind: z.literal("input"), id: key, input: key, unit: unitSchema }),
  z.object({
    kind: z.literal("arithmetic"),
    id: key,
    op: z.enum(["add", "subtract", "multiply", "divide", "min", "max"]),
    operands: z.array(key).min(2).max(20),
    unit: unitSchema,
  }),
  z.object({ kind: z.literal("convert"), id: key, operand: key, unit: z.enum(["ratio", "percent", "points"]) }),
  z.object({
    kind: z.literal("payment"),
    id: key,
    principal: key,
    annualRate: key,
    months: key,
    unit: z.literal("dollars"),
  }),
  z.object({ kind: z.literal("daysBetween"), id: key, start: key, end: key, unit: z.literal("days") }),
  z.object({ kind: z.literal("choose"), id: key, condition: key, whenTrue: key, whenFalse: key, unit: unitSchema }),
]);

const conditionList = z.array(key).min(1).max(100);

export const conditionSchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("constant"), id: key, value: z.boolean() }),
  z.object({
    kind: z.literal("number"),
    id: key,
    left: key,
    right: key,
    op: z.enum(["eq", "neq", "gt", "gte", "lt", "lte"]),
  }),
  z.object({ kind: z.literal("boolean"), id: key, input: key, equals: z.boolean() }),
  z.object({
    kind: z.literal("enum"),
    id: key,
    input: key,
    op: z.enum(["in", "notIn"]),
    values: z.array(z.string()).min(1).max(100),
  }),
  z.object({ kind: z.literal("all"), id: key, conditions: conditionList }),
  z.object({ kind: z.literal("any"), id: key, conditions: conditionList }),
  z.object({ kind: z.literal("not"), id: key, condition: key }),
]);

export const sourceSchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("workbook"), fileName: key, sheet: key, cell: key }),
  z.object({
    kind: z.literal("guideline"),
    fileName: key,
    page: positiveInteger,
    excerpt: z.string().min(1).max(1500),
  }),
]);

const ruleFields = { id: key, when: key, sources: z.array(sourceSchema).min(1).max(10) };

export const ruleSchema = z.discriminatedUnion("effect", [
  z.object({ effect: z.literal("disqualify"), ...ruleFields, message: z.string().min(1).max(500) }),
  z.object({
    effect: z.literal("adjust"),
    ...ruleFields,
    amount: key,
    group: key,
    label: z.string().min(1).max(200),
  }),
]);

export const priceSchema = z.object({
  id: key,
  rate: finite.min(0).max(100),
  basePoints: finite.min(-100).max(100),
  lockDays: z.int().min(1).max(365),
  when: key.nullable(),
  source: z.object({
    fileName: key,
    sheet: key,
    rateCell: key,
    priceCell: key,
    rateFormat: z.enum(["percent", "fraction"]),
    priceFormat: z.enum(["par", "cost"]),
  }),
});

const rateType = z.enum(["Fixed", "ARM"]);

export const termsSchema = z.object({
  amortizationMonths: z.array(positiveInteger).max(100),
  termMonths: z.array(positiveInteger).max(100),
  interestOnlyMonths: z.array(z.int().min(0)).max(100),
  interestOnly: z.array(z.boolean()).max(2),
  hasPrepaymentPenalty: z.array(z.boolean()).max(2),
  rateTypes: z.array(rateType).max(2),
});

export const programDefinitionSchema = z.object({
  schemaVersion: z.literal(1),
  name: z.string().min(1).max(200),
  sourceCode: key,
  programProvider: z.enum(PROGRAM_PROVIDERS),
  inputs: z.array(inputDefinitionSchema).max(150),
  numbers: z.array(numberExpressionSchema).max(2000),
  conditions: z.array(conditionSchema).max(2000),
  rules: z.array(ruleSchema).max(2000),
  adjustmentGroups: z.array(z.object({ id: key, strategy: z.enum(["sum", "first", "maximum", "minimum"]) })).max(100),
  prices: z.array(priceSchema).max(1500),
  terms: termsSchema,
  issues: z.array(z.string().min(1).max(1000)).max(100),
});

const months = z.int().min(1).max(600);

export const preferencesSchema = z.object({
  amortizationMonths: months,
  termMonths: months,
  interestOnly: z.boolean(),
  interestOnlyMonths: z.int().min(0).max(600),
  hasPrepaymentPenalty: z.boolean(),
  rateType,
});

export const answerSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("number"), value: finite }),
  z.object({ type: z.literal("boolean"), value: z.boolean() }),
  z.object({ type: z.literal("enum"), value: z.string() }),
  z.object({ type: z.literal("date"), value: z.iso.date() }),
]);
export type PricingAnswer = z.infer<typeof answerSchema>;

/** A loan's answers by input key. */
export const answersSchema = z.record(z.string(), answerSchema);
export type PricingAnswers = z.infer<typeof answersSchema>;

/** A program's judgement as partners exchange it; nothing reads it yet. */
export const programEvaluationSchema = z.object({
  engineVersion: z.literal(1),
  eligibility: z.enum(["eligible", "ineligible", "needsInformation", "unavailable"]),
  pricing: z.enum(["priced", "needsInformation", "unavailable"]),
  rate: finite,
  lockDays: finite,
  basePoints: finite.nullable(),
  adjustments: z.array(z.object({ ruleId: key, label: z.string(), points: finite })),
  totalPoints: finite.nullable(),
  missingInputs: z.array(z.string()),
  reasons: z.array(z.string()),
});
