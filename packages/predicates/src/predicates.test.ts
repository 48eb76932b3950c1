import { v } from "convex/values";
import { describe, expect, test } from "vitest";
import { defineCatalog } from "./catalog";
import type { PredicateFacts } from "./evaluate";
import { boolean, enumeration, number, operators, optional, text } from "./fields";
import { fromConvex } from "./from-convex";

const label = { label: "Field" };
const catalog = defineCatalog({
  fields: {
    amount: number(label),
    score: optional(number(label)),
    name: text(label),
    state: enumeration(["oh", "tx"], label),
    veteran: boolean(label),
  },
  relations: { borrowers: { fields: { age: number(label) } } },
});
const compare = (field: string, operator: string, value?: unknown) =>
  value === undefined ? { type: "comparison", field, operator } : { type: "comparison", field, operator, value };
const amount = compare("amount", "eq", 1);
const nested = (levels: number): unknown => (levels === 0 ? amount : { type: "not", condition: nested(levels - 1) });

test.each<[unknown]>([
  [{ type: "all", conditions: Array(199).fill(amount) }],
  [nested(11)],
  [compare("amount", "between", [5, 5])],
  [compare("amount", "in", Array(100).fill(1))],
  [compare("name", "eq", "x".repeat(2000))],
  [compare("score", "isMissing")],
])("accepts %#", (expression) => {
  expect(catalog.document(expression)).toEqual({ version: 1, expression });
});

test.each<[unknown, string]>([
  [{ type: "all", conditions: Array(200).fill(amount) }, "expression.conditions[199]: Use at most 200 conditions"],
  [nested(12), `expression${".condition".repeat(12)}: Use at most 200 conditions and 12 levels.`],
  [{ type: "any", conditions: [] }, "expression.conditions: Provide a nonempty, bounded list of conditions."],
  [compare("amount", "between", [6, 5]), "expression.value: Provide an inclusive range with its lower bound first."],
  [compare("amount", "between", [5]), "expression.value: Provide an inclusive range with its lower bound first."],
  [compare("amount", "between", []), "expression.value: Provide 1–100 values."],
  [compare("amount", "in", Array(101).fill(1)), "expression.value: Provide 1–100 values."],
  [compare("amount", "eq", "x".repeat(2001)), "expression.value: Use at most 2000 characters."],
  [compare("amount", "eq", Number.NaN), "expression.value: Expected a finite number."],
  [compare("state", "in", ["oh", "OH"]), "expression.value[1]: Expected one of the field's declared options."],
  [compare("state", "gt", "oh"), "expression.operator: Choose an operator supported by this field."],
  [compare("amount", "isMissing"), "expression.operator: Choose an operator supported by this field."],
  [compare("score", "isMissing", 1), "expression.value: Unexpected property."],
  [{ ...compare("constructor", "eq", 1), extra: 1 }, "expression.field: Choose a declared field."],
  [{ type: "some", relation: "toString", condition: amount }, "expression.relation: Choose a declared relationship."],
  [{ type: "some", relation: "borrowers", condition: amount }, "expression.condition.field: Choose a declared field."],
  [{ type: "xor" }, "expression.type: Choose a supported condition type."],
  [[], "expression: Expected an object."],
  [new Map(), "expression: Expected a plain object."],
])("refuses %#: %s", (expression, message) => {
  expect(() => catalog.document(expression)).toThrow(message);
});

test.each<[unknown, string]>([
  [{ version: 2, expression: amount }, "predicate.version: Unsupported predicate version."],
  [{ version: 1, expression: amount, note: "" }, "predicate.note: Unexpected property."],
  [{ version: 1 }, "expression: Expected an object."],
  [[], "predicate: Expected an object."],
])("refuses the document %#", (document, message) => {
  expect(() => catalog.parse(document)).toThrow(message);
});

describe("outcome", () => {
  const facts: PredicateFacts = {
    values: {
      amount: 5,
      score: null,
      name: "Ada",
      state: { state: "unavailable", reason: "No property yet." },
    },
  };
  const borrowers = (ages: number[], complete = true): PredicateFacts => ({
    ...facts,
    relations: { borrowers: { items: ages.map((age) => ({ values: { age } })), complete } },
  });
  const grown = (type: string) => ({ type, relation: "borrowers", condition: compare("age", "gte", 18) });
  const [matched, notMatched, unknown] = [
    compare("amount", "gt", 4),
    compare("amount", "lt", 4),
    compare("veteran", "eq", true),
  ];

  test.each<[unknown, PredicateFacts, string, string?]>([
    [compare("score", "eq", 1), facts, "unknown", "Field is missing."],
    [compare("score", "isMissing"), facts, "matched"],
    [compare("score", "isPresent"), facts, "notMatched"],
    [compare("score", "isMissing"), { values: {} }, "unknown", "Field was not loaded."],
    [compare("state", "eq", "oh"), facts, "unknown", "No property yet."],
    [compare("amount", "between", [5, 6]), facts, "matched"],
    [compare("name", "startsWith", "ad"), facts, "notMatched"],
    [{ type: "not", condition: unknown }, facts, "unknown"],
    [{ type: "all", conditions: [unknown, notMatched] }, facts, "notMatched"],
    [{ type: "any", conditions: [unknown, matched] }, facts, "matched"],
    [grown("some"), facts, "unknown", "Relationship was not loaded."],
    [grown("every"), borrowers([]), "matched"],
    [grown("some"), borrowers([]), "notMatched"],
    [grown("none"), borrowers([]), "matched"],
    [grown("every"), borrowers([], false), "unknown", "Relationship is incomplete."],
    [grown("some"), borrowers([17], false), "unknown", "Relationship is incomplete."],
    [grown("some"), borrowers([18], false), "matched", "Relationship is incomplete."],
    [grown("none"), borrowers([18, 17]), "notMatched"],
  ])("%#: %o", (expression, known, outcome, reason) => {
    const { trace } = catalog.evaluate(expression, known, { explain: true });
    expect([trace?.outcome, trace?.reason]).toEqual([outcome, reason]);
  });

  test("facts of the wrong shape fail, and so does an evaluation without end", () => {
    const evaluate = (values: unknown) => () => catalog.evaluate(amount, { values } as PredicateFacts);
    expect(evaluate({ amount: null })).toThrow("Required field amount cannot be confirmed missing.");
    expect(evaluate({ amount: "5" })).toThrow("Invalid fact for amount.");
    expect(evaluate({ amount: [5] })).toThrow("facts.amount: Expected an object.");
    const everyone = { type: "all", conditions: Array(3).fill(grown("every")) };
    expect(() => catalog.evaluate(everyone, borrowers(Array(5000).fill(20)))).toThrow("exceeded 10000 steps");
  });

  test("the trace names the related record", () => {
    const { trace } = catalog.evaluate(grown("every"), borrowers([30, 10]), { explain: true });
    expect(trace?.children?.[1]).toEqual({
      path: "expression.condition",
      itemPath: "facts.relations.borrowers[1]",
      outcome: "notMatched",
      field: "age",
      operator: "gte",
      expected: 18,
      actual: 10,
    });
  });
});

test("builders give validated nodes", () => {
  const { between } = catalog.field("amount");
  expect(between?.(1, 2)).toEqual(compare("amount", "between", [1, 2]));
  const adults = catalog.some("borrowers", (borrower) => borrower.field("age").gte!(18));
  expect(adults).toEqual({ type: "some", relation: "borrowers", condition: compare("age", "gte", 18) });
  expect(() => catalog.field("nothing")).toThrow("field: Choose a declared field.");
});

test("columns give their kind, options and whether they may be missing", () => {
  const field = fromConvex(v.optional(v.union(v.literal("a"), v.literal("b"))), label);
  expect(field).toMatchObject({ kind: "enum", options: ["a", "b"], optional: true });
  expect(operators(field)).toEqual(["eq", "neq", "in", "notIn", "isMissing", "isPresent"]);
  expect(() => fromConvex(v.array(v.string()), label)).toThrow("Unsupported Convex predicate field: array");
  expect(() => fromConvex(v.union(v.literal("a"), v.null()), label)).toThrow("nonempty union of string literals");
});
