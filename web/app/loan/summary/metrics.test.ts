import { expect, test } from "vitest";
import {
  cashToCloseText,
  loanAmountText,
  metricTexts,
  paymentParts,
  type PricingSummary,
  ratioParts,
  ratioText,
} from "./metrics";

const nothing: PricingSummary = {
  loanId: "loan" as PricingSummary["loanId"],
  scenarioId: null,
  activeGse: null,
  creditModel: null,
  creditScore: null,
  isSimulatedCredit: false,
  ltvPercent: null,
  propertyValue: null,
  dtiPercent: null,
  dscr: null,
  ratePercent: null,
  monthlyPayment: null,
  payment: null,
  debtSums: null,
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

test("figures are written for whoever reads them out", () => {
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
  expect([12_345_600, -150_000, 0].map(cashToCloseText)).toEqual([
    "$123,456 from Borrower",
    "$1,500 to Borrower",
    "$0 due",
  ]);
});

test("a payment is explained by its parts, but not by those of before an edit", () => {
  const payment = {
    principalAndInterest: 2410.42,
    mortgageInsurance: 182.64,
    housing: 627.22,
    piti: 3037.64,
    pitia: 3037.64,
    total: 3037.64,
    monthlyTax: 311.25,
    monthlyInsurance: 133.33,
    monthlyHoa: 0,
    monthlyAdditionalInsurance: 0,
    monthlyOther: 0,
    taxIsEstimate: true,
    insuranceIsEstimate: false,
  };
  expect(paymentParts({ ...nothing, payment, monthlyPayment: 3037.64 })).toEqual([
    ["Principal & Interest", "$2,410.42"],
    ["Property Tax, Estimated", "$311.25"],
    ["Home Insurance", "$133.33"],
    ["Mortgage Insurance", "$182.64"],
  ]);
  expect(paymentParts({ ...nothing, payment, monthlyPayment: 3100 })).toEqual([]);
});

test.each([
  [12_345, "Left of This Home's Rent"],
  [-12_345, "This Home, Less Its Rent"],
])("a let home counts by itself in the ratio, with what it leaves or costs: %s", (homeAmountCents, name) => {
  const debtSums = { incomeAmountCents: 900_000, debtAmountCents: 0, homeAmountCents };
  expect(ratioParts({ ...nothing, debtSums, subjectRentAmountCents: 150_000 })).toEqual([
    ["Monthly Income", "$9,000.00"],
    [name, "$123.45"],
  ]);
});
