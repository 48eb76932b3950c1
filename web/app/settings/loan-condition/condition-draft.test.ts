import { expect, test } from "vitest";
import {
  type ConditionDraft,
  createConditionDraft,
  parseConditionDraft,
  withField,
  withOperator,
} from "./condition-draft";

const draft = (field: ConditionDraft["field"], operator: ConditionDraft["operator"], ...values: string[]) => ({
  key: "1",
  field,
  operator,
  values,
});

test.each<[ConditionDraft, unknown]>([
  [draft("loan.amount", "gt", ""), null],
  [draft("loan.amount", "gt", "abc"), null],
  [draft("loan.amount", "gt", " 5000"), 5000],
  [draft("loan.amount", "between", "1"), null],
  [draft("loan.amount", "between", "2", "1"), null],
  [draft("loan.amount", "in", "5"), [5]],
  [draft("loan.qualifyingCreditScore", "in", "700", " 720"), [700, 720]],
  [draft("property.state", "eq", "tx", "oh"), null],
  [draft("property.state", "in", "tx", "oh"), ["tx", "oh"]],
  [draft("loan.occupancy", "isPresent", "primary"), undefined],
  [draft(undefined, "eq", "5"), null],
])("%o", (input, value) => {
  const condition = parseConditionDraft(input);
  expect(condition && ("value" in condition ? condition.value : undefined)).toEqual(value);
});

test("values stay where they still suit the condition", () => {
  const complete = draft("loan.amount", "eq", "5000");
  expect(withOperator(complete, "gt").values).toEqual(["5000"]);
  expect(withOperator(complete, "between").values).toEqual([]);
  expect(withField(complete, "property.state")).toMatchObject(draft("property.state", "eq"));
  expect(withField(complete, "loan.amount")).toBe(complete);
});

test("a stored condition comes back unchanged", () => {
  const stored = { type: "comparison", field: "loan.amount", operator: "between", value: [1, 2.5] } as const;
  expect(parseConditionDraft(createConditionDraft({ ...stored, value: [...stored.value] }))).toEqual(stored);
});
