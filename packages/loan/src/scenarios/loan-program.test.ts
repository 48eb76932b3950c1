import { expect, test } from "vitest";
import type { z } from "zod";
import {
  answersSchema,
  conditionSchema,
  inputDefinitionSchema,
  numberExpressionSchema,
  preferencesSchema,
  priceSchema,
  programDefinitionSchema,
  ruleSchema,
} from "./loan-program";

const keys = (count: number) => Array.from({ length: count }, (_, index) => `n${index}`);
const arithmetic = { kind: "arithmetic", id: "sum", op: "add", operands: keys(2), unit: "dollars" };
const payment = { kind: "payment", id: "pi", principal: "a", annualRate: "b", months: "c", unit: "dollars" };
const days = { kind: "daysBetween", id: "d", start: "a", end: "b", unit: "days" };
const convert = { kind: "convert", id: "c", operand: "a", unit: "points" };
const options = { type: "enum", key: "k", label: "L", description: "", binding: null, options: ["a"] };
const all = { kind: "all", id: "c", conditions: keys(100) };
const source = { kind: "guideline", fileName: "f", page: 1, excerpt: "e" };
const rule = { effect: "disqualify", id: "r", when: "c", sources: [source], message: "m" };
const price = {
  id: "p",
  rate: 100,
  basePoints: -100,
  lockDays: 365,
  when: null,
  source: { fileName: "f", sheet: "s", rateCell: "A1", priceCell: "B1", rateFormat: "percent", priceFormat: "par" },
};
const preferences = {
  amortizationMonths: 600,
  termMonths: 1,
  interestOnly: false,
  interestOnlyMonths: 0,
  hasPrepaymentPenalty: false,
  rateType: "ARM",
};
const definition = {
  schemaVersion: 1,
  name: "n",
  sourceCode: "s",
  programProvider: "nonQm",
  inputs: [options],
  numbers: [arithmetic],
  conditions: [all],
  rules: [rule],
  adjustmentGroups: [{ id: "g", strategy: "first" }],
  prices: [price],
  terms: {
    amortizationMonths: [360],
    termMonths: [360],
    interestOnlyMonths: [0],
    interestOnly: [true, false],
    hasPrepaymentPenalty: [],
    rateTypes: ["Fixed", "ARM"],
  },
  issues: [],
};

// Each sound value, then changes that go one step past a bound.
test.each<[string, z.ZodType, object, object[]]>([
  [
    "arithmetic",
    numberExpressionSchema,
    { ...arithmetic, operands: keys(20) },
    [{ operands: keys(1) }, { operands: keys(21) }, { unit: "euros" }],
  ],
  ["payment", numberExpressionSchema, payment, [{ unit: "percent" }]],
  ["days", numberExpressionSchema, days, [{ unit: "months" }]],
  ["conversion", numberExpressionSchema, convert, [{ unit: "dollars" }]],
  [
    "choice",
    inputDefinitionSchema,
    { ...options, label: "x".repeat(160) },
    [{ options: [] }, { label: "x".repeat(161) }, { label: "" }, { type: "list" }, { binding: "evaluationDate" }],
  ],
  ["condition", conditionSchema, all, [{ conditions: [] }, { conditions: keys(101) }, { kind: "none" }]],
  ["rule", ruleSchema, rule, [{ sources: [] }, { message: "x".repeat(501) }, { sources: [{ ...source, page: 0 }] }]],
  ["price", priceSchema, price, [{ lockDays: 0 }, { lockDays: 366 }, { rate: 100.1 }, { basePoints: -100.1 }]],
  [
    "preferences",
    preferencesSchema,
    preferences,
    [{ termMonths: 0 }, { termMonths: 601 }, { interestOnlyMonths: -1 }, { rateType: "arm" }, { termMonths: 1.5 }],
  ],
  [
    "answer",
    answersSchema,
    { a: { type: "date", value: "2026-02-28" } },
    [{ a: { type: "date", value: "2026-02-30" } }, { a: { type: "number", value: Infinity } }],
  ],
  ["definition", programDefinitionSchema, definition, [{ schemaVersion: 2 }, { issues: [""] }, { terms: undefined }]],
])("bounds of a program's %s", (_, schema, sound, changes) => {
  expect(schema.safeParse(sound).error).toBeUndefined();
  const accepted = changes.filter((change) => schema.safeParse({ ...sound, ...change }).success);
  expect(accepted).toEqual([]);
});
