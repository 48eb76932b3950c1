import { expect, test } from "vitest";
import { cashToCloseText, loanAmountText, metricTexts, type PricingSummary, ratioText } from "./metrics";

const nothing: PricingSummary = {
  loanId: "loan" as PricingSummary["loanId"],
  scenarioId: null,
  activeGse: null,
  creditModel: null,
  creditScore: null,
  isSimulatedCredit: false,
  withoutScore: [],
  ltvPercent: null,
  dtiPercent: null,
  dscr: null,
  ratePercent: null,
  monthlyPayment: null,
  productName: null,
  usesDscr: false,
};

test("what isn't known says so", () => {
  expect(Object.values(metricTexts(nothing))).toEqual([
    "No Credit Score",
    false,
    "No LTV",
    "Pending payment",
    "No product",
    "Unselected",
  ]);
  expect([ratioText(nothing), loanAmountText(undefined), cashToCloseText(null)]).toEqual([
    "No DTI",
    "No Loan Amount",
    "Cash to close pending",
  ]);
});

test.each<[Partial<PricingSummary>, string]>([
  [{ dtiPercent: 43.121 }, "43.13% DTI"],
  [{ dtiPercent: 43.121, activeGse: "lpa" }, "43.12% DTI"],
  [{ dtiPercent: 43 }, "43% DTI"],
  [{ dtiPercent: 55.00000000000001 }, "55% DTI"],
  [{ dtiPercent: 43, dscr: 1.25, usesDscr: true }, "1.250 DSCR"],
  [{ dtiPercent: 43, usesDscr: true }, "Pending DSCR"],
])("%o reads %s", (known, text) => {
  expect(ratioText({ ...nothing, ...known })).toBe(text);
});

test("figures are written to be read out", () => {
  const known = {
    creditScore: 712,
    creditModel: "classicFico",
    ltvPercent: 80,
    monthlyPayment: 2345.6,
    ratePercent: 6.5,
  } as const;
  expect(metricTexts({ ...nothing, ...known })).toMatchObject({
    fico: "712 Classic FICO",
    ltv: "80% LTV",
    piti: "$2,346 PITI",
    rate: "6.500",
  });
  expect(metricTexts({ ...nothing, ...known, withoutScore: ["Wilma"] }).fico).toBe("712 Classic FICO, Wilma missing");
  expect([12_345_600, -150_000, 0].map(cashToCloseText)).toEqual([
    "$123,456 from Borrower",
    "$1,500 to Borrower",
    "$0 due",
  ]);
});
