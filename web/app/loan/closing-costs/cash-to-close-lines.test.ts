import { expect, test } from "vitest";
import { cashToCloseLines } from "./cash-to-close-lines";

const workingWith = (cashToCloseAmountCents: number | null) =>
  ({
    lenderCreditAmountCents: 0,
    summary: {
      loanAmountCents: 12345600,
      purchasePriceAmountCents: 0,
      projectedPayoffsAmountCents: null,
      totalLoanCostsAmountCents: 250,
      totalOtherCostsAmountCents: -5,
      cashToCloseAmountCents,
    },
  }) as Parameters<typeof cashToCloseLines>[0];

test.each([
  [workingWith(250), "Cash from Borrower", "$2.50"],
  [workingWith(-250), "Cash to Borrower", "$2.50"],
  [workingWith(0), "Cash to Borrower", "$0.00"],
  [workingWith(null), "Cash to Close", "Incomplete inputs"],
  [null, "Cash to Close", "Incomplete inputs"],
])("says who pays (%#)", (working, label, value) => {
  expect(cashToCloseLines(working).result).toEqual({ label, value });
});

test("names what is left of a lender credit, so that the lines add up", () => {
  const working = { ...workingWith(0)!, lenderCreditAmountCents: 400, unusedLenderCreditAmountCents: 155 };
  expect(cashToCloseLines(working).amounts.slice(-2)).toEqual([
    { label: "Lender Credit", value: "$4.00" },
    { label: "Unused Lender Credit", value: "$1.55" },
  ]);
});

test("leaves out what there is none of, and marks what isn't known", () => {
  expect(cashToCloseLines(workingWith(0)).amounts.map(({ label, value }) => `${label} ${value}`)).toEqual([
    "Loan Amount $123,456.00",
    "Projected Payoffs —",
    "Total Loan Costs $2.50",
    "Total Other Costs -$0.05",
  ]);
});
