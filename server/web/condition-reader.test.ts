import { parseLoanConditionText } from "@velto/pricing/margin-rules/condition-text/parse";
import { loanConditionPredictionsSchema } from "@velto/pricing/margin-rules/condition-text/predictions";
import { afterEach, expect, test, vi } from "vitest";
import { conditionReader } from "./condition-reader";

afterEach(() => vi.unstubAllEnvs());

test.each([
  ["add a point when score is bigger than 700", "loan.qualifyingCreditScore", "gt", "worsen"],
  ["worsen pricing by 1 point when price is smaller than 200k", "property.estimatedValue", "lt", "worsen"],
  ["add a point when the moon is bigger than 3", undefined, "gt", "worsen"],
])("%s: the sandbox fills what the words leave open", async (text, field, operator, type) => {
  vi.stubEnv("SANDBOX", "1");
  const answer = loanConditionPredictionsSchema.parse(await conditionReader()!(parseLoanConditionText(text)));
  const { clauses, action, condition } = parseLoanConditionText(text, answer);
  expect([clauses[0]!.field.value ?? undefined, clauses[0]!.operator.value, action.type.value]).toEqual([
    field,
    operator,
    type,
  ]);
  expect(condition !== null).toBe(field !== undefined);
});

test("outside the sandbox nobody guesses", () => {
  vi.stubEnv("SANDBOX", "");
  expect(conditionReader()).toBeNull();
});
