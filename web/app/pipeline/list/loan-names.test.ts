import { expect, test } from "vitest";
import { type NamedLoan, reasonsOf } from "./loan-names";

const loans = ["Ada", "Leo", "Ruth", "Bo", "Kim", "Max", "Zoe"].map(
  (borrowerName, place) => ({ _id: `loan${place}`, identifier: `LAK-${place}`, borrowerName }) as unknown as NamedLoan,
);
const GONE = "Loan not found.";
const IN_IT = "LAK-2 Ruth is already in this sequence.";

test.each<[string, Record<number, string>, string[]]>([
  ["one loan that says nothing of itself", { 0: GONE, 2: IN_IT }, [`LAK-0 Ada: ${GONE}`, IN_IT]],
  [
    "more than anybody reads",
    { 0: GONE, 1: GONE, 2: GONE, 3: GONE, 4: GONE, 5: GONE },
    [`LAK-0 Ada, LAK-1 Leo, LAK-2 Ruth, LAK-3 Bo, LAK-4 Kim and 1 more: ${GONE}`],
  ],
  ["all of them", Object.fromEntries(loans.map((_loan, place) => [place, GONE])), [GONE]],
])("names %s", (_case, refusals, expected) => {
  const refused = Object.entries(refusals).map(([place, reason]) => ({ loanId: `loan${place}`, reason }));
  expect(reasonsOf(refused, loans)).toEqual(expected);
});
