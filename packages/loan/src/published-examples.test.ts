import { expect, test } from "vitest";
import { summarizeLoanClosingCosts } from "./fees/summarize";
import { housingChargesOf } from "./fees/tax-bills";
import { withEstimatedTerms } from "./scenarios/estimated-terms";
import { resolveLoanScenarioFacts } from "./scenarios/facts";
import type { ScenarioSource, ScenarioTerms } from "./scenarios/types";

// Examples that the consumer bureau, VA and USDA work out in their own forms, regulations and handbooks.

const source = (scenario: ScenarioTerms, rest: Partial<ScenarioSource> = {}): ScenarioSource => ({
  at: 0,
  ...rest,
  scenario: {
    purpose: { kind: "purchase" },
    program: { family: "conventional" },
    maturityTermMonths: 360,
    interestOnlyTermMonths: 0,
    rate: { kind: "fixed" },
    ...scenario,
  },
});
const yearly = (dollars: number) => ({ amountCents: Math.round(dollars * 100), frequency: "annual" as const });

test("the sample purchase of $180,000: $761.78, insurance of $82.35 and an escrow of $206.13", () => {
  const costs = { propertyTax: yearly(105.3 * 12), homeownersInsurance: yearly(100.83 * 12) };
  const terms = { baseLoanAmountCents: 162_000_00, purchasePriceAmountCents: 180_000_00 };
  const sample = source({ ...terms, mortgageInsuranceMonthlyAmountCents: 82_35 }, { property: { costs } });
  const { principalAndInterest, total } = resolveLoanScenarioFacts(sample).paymentAtRate(3.875)!;
  expect([principalAndInterest.toFixed(2), total.toFixed(2)]).toEqual(["761.78", "1050.26"]);
});

test("its closing: $14,147.26 beside the deposit of $10,000", () => {
  const fees = { charges: [], borrowerPayableAfterCreditCents: 9712_10 - 29_80, warnings: [] };
  const { summary } = summarizeLoanClosingCosts(fees as never, [], {
    loanAmountCents: 162_000_00,
    purchasePriceAmountCents: 180_000_00,
    projectedPayoffsAmountCents: 0,
    sellerCreditAmountCents: 2500_00,
    otherCreditsAmountCents: 1035_04,
  });
  expect(summary.cashToCloseAmountCents).toBe(14_147_26 + 10_000_00);
});

test("the sample loan of $211,000 that begins with interest alone: $703.33", () => {
  const terms = { baseLoanAmountCents: 211_000_00, interestOnlyTermMonths: 60, mortgageInsuranceMonthlyAmountCents: 0 };
  const sample = source(terms, { property: { estimatedValueAmountCents: 240_000_00 } });
  expect(resolveLoanScenarioFacts(sample).paymentAtRate(4)!.principalAndInterest.toFixed(2)).toBe("703.33");
});

test("an escrow account for taxes of $500 in July, $360 in September and $700 in December begins with $1,040", () => {
  const bills = [
    ["2026-07-25", 500_00],
    ["2026-09-20", 360_00],
    ["2026-12-10", 700_00],
  ] as const;
  const { charges } = housingChargesOf(
    { purpose: { kind: "purchase" }, escrowElection: "taxesOnly" },
    { monthlyInsurance: 0, monthlyTax: 130 },
    { propertyTaxInstallments: bills.map(([dueDate, amountCents]) => ({ id: dueDate, dueDate, amountCents })) },
    { anticipatedClosingDate: "2026-05-15" },
    0,
  );
  expect(charges.find(({ chargeKey }) => chargeKey === "escrow:propertyTax")!.amountCents).toBe(1040_00);
});

const va = { program: { family: "va" } } as const;
const refinance = {
  ...va,
  purpose: { kind: "refinance", cashOut: "NoCashOut" },
  baseLoanAmountCents: 300_000_00,
} as const;
test.each<[string, ScenarioTerms, number]>([
  [
    "VA's, for a home of $200,000 with $10,000 down",
    { ...va, baseLoanAmountCents: 190_000_00, purchasePriceAmountCents: 200_000_00 },
    2850_00,
  ],
  ["VA's, for another lender's loan of $300,000", refinance, 6450_00],
  ["the same after an earlier one of VA's", { ...refinance, hasUsedVaBenefit: true }, 9900_00],
  ["USDA's, for $100,000", { program: { family: "usda" }, baseLoanAmountCents: 100_000_00 }, 1010_10],
])("an upfront fee: %s", (_, terms, fee) => {
  const { scenario } = withEstimatedTerms(source(terms), { isNonQm: false });
  expect(scenario.noteAmountCents! - scenario.baseLoanAmountCents!).toBe(fee);
});
