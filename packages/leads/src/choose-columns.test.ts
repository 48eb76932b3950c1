/*
 * Checks that a member's choice of columns decides whether names are split, from the proposal of
 * matchColumns to the finished row. Both choices must give the same names; the last name has three
 * words, so that a needless split would show.
 */
import { expect, test } from "vitest";
import { chooseColumns } from "./choose-columns";
import { buildMappedRow } from "./import-mapping";
import { matchColumns } from "./match-columns";

const FIRST = "primaryBorrower.firstName";
const LAST = "primaryBorrower.lastName";
const row = { Name: "Ada", Family: "van der Thornquist", Contact: "Ada van der Thornquist" };

test.each([
  ["Name", "Family"],
  ["Contact", "Contact"],
])("takes the names whole from columns of their own, %s and %s, and splits a full name", (first, last) => {
  const chosen = new Map([
    [FIRST, [first]],
    [LAST, [last]],
  ]);
  const mappings = chooseColumns(matchColumns(["Name", "Family", "Contact"], [row]), chosen);
  expect(buildMappedRow(mappings, row)).toMatchObject({ [FIRST]: "Ada", [LAST]: "van der Thornquist" });
});
