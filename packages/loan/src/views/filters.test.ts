import { expect, test } from "vitest";
import { parseLoanTableDisplay } from "./display";
import { activeLoanFilters, matchesLoanFilter, parseLoanFilters, RETIRED_STATUS_FILTER } from "./filters";

const filter = (field: string, operator: string, ...values: unknown[]) => ({ id: field, field, operator, values });
const stage = filter("stage", "equals", "lead");

test.each([
  ["nothing", undefined, false],
  ["twenty filters", Array(20).fill(stage), true],
  ["too many filters", Array(21).fill(stage), false],
  ["too many values", [filter("subjectPropertyState", "equals", ...Array(51).fill("tx"))], false],
  ["a long text", [filter("leadProviderCampaignId", "equals", "x".repeat(201))], false],
  ["a value of another field", [filter("stage", "equals", "active")], false],
  ["an infinite time", [filter("updatedAt", "after", Infinity)], false],
  ["two dates", [filter("updatedAt", "after", "2025-03-01", "2025-04-01")], false],
  ["a day without zeroes", [filter("updatedAt", "after", "2025-3-1")], true],
  ["a day that doesn't exist", [filter("updatedAt", "after", "2025-02-30")], false],
  ["text that only looks like a date", [filter("updatedAt", "after", "hello 5")], false],
  ["an older name without such an operator", [filter("createdAt", "is", "2025-03-01")], false],
  ["one bad filter among good ones", [stage, filter("unknown", "equals", "x")], false],
])("%s", (_name, input, isAccepted) => {
  expect(parseLoanFilters(input) !== null).toBe(isAccepted);
});

test("older names are rewritten", () => {
  expect(parseLoanFilters([filter("assignedLoanOfficer", "is_not", "a"), filter("leadProvider", "is", "b")])).toEqual([
    { ...filter("assignedUserId", "not_equals", "a"), id: "assignedLoanOfficer" },
    { ...filter("leadProviderId", "equals", "b"), id: "leadProvider" },
  ]);
});

test("chips without a value stay out of the query", () => {
  const notEmpty = filter("closedAt", "not_empty");
  expect(activeLoanFilters([filter("stage", "equals"), notEmpty, stage])).toEqual([notEmpty, stage]);
});

test("retired and unknown filters are refused rather than ignored", () => {
  const loan = { receivedAt: 0, updatedAt: 0, stage: "lead", state: "active" } as const;
  expect(() => matchesLoanFilter(loan, filter("status", "equals", "1"))).toThrow(RETIRED_STATUS_FILTER);
  expect(() => matchesLoanFilter(loan, filter("mood", "equals", "1"))).toThrow("Unsupported loan filter: mood");
  expect(() => matchesLoanFilter(loan, filter("stage", "like", "1"))).toThrow("Unsupported loan filter operator");
});

test("an order must keep the groups together", () => {
  const display = { groupBy: "none", orderBy: "closedAt", direction: "asc" };
  expect(parseLoanTableDisplay(display)).toBe(display);
  expect(parseLoanTableDisplay({ ...display, groupBy: "stage" })).toBeNull();
});
