import type { PricingInputs } from "@velto/definitions/pricing-inputs";
import { expect, test } from "vitest";
import type { Condition } from "./types";
import { evaluateCondition } from "./utils";
import { all, any, compare, eq, not, oneOf } from "./utils/bindings";

const purchase = eq("loanPurpose", "purchase");
const goodScore = compare("qualifyingCreditScore", "gte", 620);
const leverage = compare("maximumLtvPercent", "lte", 80);

test.each<[string, Condition, PricingInputs, boolean | PricingInputs[keyof PricingInputs][]]>([
  [
    "one missing fact leaves a conjunction open",
    all(purchase, goodScore),
    { loanPurpose: "purchase" },
    ["qualifyingCreditScore"],
  ],
  ["a failing part settles it", all(purchase, goodScore), { loanPurpose: "refi" }, false],
  ["a holding part settles a disjunction", any(goodScore, purchase), { loanPurpose: "purchase" }, true],
  ["the opposite of open is open", not(goodScore), {}, ["qualifyingCreditScore"]],
  [
    "missing facts are named once, in order",
    all(leverage, any(goodScore, leverage)),
    {},
    ["maximumLtvPercent", "qualifyingCreditScore"],
  ],
  ["a score off the scale is none", goodScore, { qualifyingCreditScore: 851 }, ["qualifyingCreditScore"]],
  ["the top of the scale counts", goodScore, { qualifyingCreditScore: 850 }, true],
  ["a loan of nothing is none", compare("loanAmount", "lte", 5), { loanAmount: 0 }, ["loanAmount"]],
  ["no cash back is an amount", compare("cashOutAmount", "lte", 500), { cashOutAmount: 0 }, true],
  ["a negative amount is none", compare("cashOutAmount", "lte", 500), { cashOutAmount: -1 }, ["cashOutAmount"]],
  [
    "months since a credit event tell of one",
    eq("noCreditEvent", true),
    { noCreditEvent: true, creditEventMonths: 0 },
    false,
  ],
  ["texts aren't converted", oneOf("highBalance", [true]), { highBalance: "true" as never }, false],
])("%s", (_, condition, facts, expected) => {
  const { matches, missingFacts } = evaluateCondition(condition, facts);
  expect(matches ?? missingFacts).toEqual(expected);
  expect(missingFacts.length > 0).toBe(matches === null);
});

test("a parameter stands in for a number", () => {
  const condition: Condition = { field: "dtiPercent", op: "lte", value: { parameter: "toString" } };
  expect(evaluateCondition(condition, { dtiPercent: 40 }, { toString: 45 } as never).matches).toBe(true);
  expect(evaluateCondition(condition, { dtiPercent: 40 })).toEqual({
    matches: null,
    missingFacts: [],
    missingParameters: ["toString"],
  });
  expect(evaluateCondition(condition, {}).missingParameters).toEqual([]);
});

test.each<[Condition, string]>([
  [any(purchase, all()), "Condition groups must not be empty."],
  [compare("dtiPercent", "lte", NaN), "Numeric conditions require finite operands."],
  [{ field: "loanPurpose", op: "lte", value: 1 }, "Expected a numeric fact for loanPurpose."],
  [{ field: "dtiPercent", op: "near" as "lte", value: 1 }, "Unsupported condition operator."],
])("a faulty definition is reported even where it doesn't decide: %o", (condition, message) => {
  const facts: PricingInputs = { loanPurpose: "purchase", dtiPercent: 40 };
  expect(() => evaluateCondition(any(purchase, condition), facts)).toThrow(message);
});
