import { expect, test } from "vitest";
import {
  dateInputValue,
  type FilterOperator,
  type FilterValue,
  fittingOperator,
  matchesTableFilter,
  readTableFilter,
  typedFilterValues,
} from "./filter-model";

test("only well-formed filters are read", () => {
  expect(readTableFilter({ operator: "equals", values: [], id: "stage" })).toEqual({ operator: "equals", values: [] });
  const refused = [
    undefined,
    "equals",
    { operator: "is", values: [] },
    { operator: "toString", values: [] },
    { operator: "equals" },
    { operator: "equals", values: [{ $gt: "" }] },
    { operator: "equals", values: [null] },
  ];
  expect(refused.map(readTableFilter)).toEqual(refused.map(() => undefined));
});

test.each<[unknown, FilterOperator, FilterValue[], boolean]>([
  [undefined, "empty", [], true],
  ["", "empty", ["ignored"], true],
  [0, "empty", [], false],
  [false, "not_empty", [], true],
  ["lead", "not_equals", [], true],
  ["xABy", "contains", ["ab"], true],
  ["xABy", "contains", ["zz", "ab"], false],
  [undefined, "contains", ["undefined"], false],
  [1, "equals", ["1"], false],
  ["a", "equals", ["A"], false],
  ["b", "equals", ["a", "b"], true],
  ["b", "is_not_any_of", ["a", "b"], false],
  ["2024-05-01T00:00:01Z", "after", ["2024-05-01"], true],
  ["2024-05-01T00:00:00Z", "after", ["2024-05-01"], false],
  [Date.UTC(2024, 3, 30), "before", ["2024-05-01"], true],
  [new Date(5), "before", [6], true],
  ["soon", "before", ["2024-05-01"], false],
  [undefined, "before", [6], false],
])("%o %s %o is %s", (value, operator, values, expected) => {
  expect(matchesTableFilter(value, { operator, values })).toBe(expected);
});

test("the operator follows the number of values, within what the field offers", () => {
  const all = { type: "enum", operators: ["equals", "not_equals", "is_any_of", "is_not_any_of"] } as const;
  expect(fittingOperator(all, "equals", 2)).toBe("is_any_of");
  expect(fittingOperator(all, "is_not_any_of", 1)).toBe("not_equals");
  expect(fittingOperator({ type: "enum", operators: ["equals"] }, "equals", 2)).toBe("equals");
  expect(fittingOperator({ ...all, type: "text" }, "equals", 2)).toBe("equals");
});

test("typed values become what is stored", () => {
  expect(typedFilterValues("number", "1e3")).toEqual([1000]);
  expect(typedFilterValues("number", "1e999")).toBeUndefined();
  expect(typedFilterValues("text", "")).toEqual([]);
  expect(dateInputValue(Date.parse("2024-05-01T23:30:00-05:00"))).toBe("2024-05-02");
  expect([dateInputValue("soon"), dateInputValue(Infinity)]).toEqual(["", ""]);
});
