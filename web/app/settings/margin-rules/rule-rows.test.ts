import { parseLoanConditionText } from "@velto/pricing/margin-rules/condition-text/parse";
import { expect, test } from "vitest";
import { draftOfClause, reconcileGeneratedRows } from "./rule-rows";

const read = (text: string) => parseLoanConditionText(text).clauses;

test("rows stay with their clauses while the text changes around them", () => {
  const first = reconcileGeneratedRows([], read("fico under 620 and state is texas"));
  const [fico, texas] = first.map(({ key }) => key);
  const after = (text: string) => reconcileGeneratedRows(first, read(text)).map(({ key }) => key);
  expect(after("fico under 640 and state is texas")).toEqual([fico, texas]);
  expect(after("state is texas and fico under 620")).toEqual([texas, fico]);
  expect(after("state is texas")).toEqual([texas]);
  const [added, ...rest] = after("fha loans and fico under 620 and state is texas");
  expect(rest).toEqual([fico, texas]);
  expect([fico, texas]).not.toContain(added);
});

test.each([
  ["fico is 700 or below", { field: "loan.qualifyingCreditScore", operator: "lte", values: ["700"] }],
  ["va loans", { field: undefined, operator: "eq", values: ["va"] }],
  ["loan amount 100 to 200k", { field: "loan.amount", operator: "between", values: [] }],
  ["loan amount over 200k under 500k", { field: "loan.amount", operator: undefined }],
])("%s: what is in doubt stays open", (text, draft) => {
  expect(draftOfClause("1", read(text)[0])).toMatchObject(draft);
});
