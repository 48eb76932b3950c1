import { describe, expect, test } from "vitest";
import { resolveLoanScenarioFacts } from "./facts";
import type { ScenarioProperty, ScenarioSource, ScenarioTerms } from "./types";

const terms: ScenarioTerms = {
  purpose: { kind: "purchase" },
  program: { family: "conventional" },
  baseLoanAmountCents: 320_000_00,
  purchasePriceAmountCents: 400_000_00,
  rate: { kind: "fixed", noteRatePercent: 6.5 },
  proposedPropertyUsageType: { value: "PrimaryResidence" },
  maturityTermMonths: 360,
  interestOnlyTermMonths: 0,
};
const house: ScenarioProperty = {
  classification: { type: "singleFamily" },
  address: { stateCode: "oh" },
  costs: { propertyTax: { amountCents: 600_000, frequency: "annual" } },
};
const source = (scenario: Partial<ScenarioTerms> = {}, rest: Partial<ScenarioSource> = {}): ScenarioSource => ({
  scenario: { ...terms, ...scenario },
  property: house,
  at: Date.UTC(2026, 5, 1),
  monthlyIncomeAmountCents: 1_000_000,
  monthlyLiabilityAmountCents: 0,
  ...rest,
});
const resolve = (scenario?: Partial<ScenarioTerms>, rest?: Partial<ScenarioSource>) =>
  resolveLoanScenarioFacts(source(scenario, rest));

test.each<[string, Partial<ScenarioTerms>, ScenarioProperty, number | undefined]>([
  ["the lower of price and appraisal", {}, { appraisedValueAmountCents: 390_000_00 }, 390_000],
  ["the price without an appraisal", {}, {}, 400_000],
  [
    "the appraisal in a refinance",
    { purpose: { kind: "refinance" } },
    { estimatedValueAmountCents: 410_000_00 },
    410_000,
  ],
  ["nothing known", { purchasePriceAmountCents: undefined }, {}, undefined],
])("values the property at %s", (_, scenario, property, value) => {
  expect(resolve(scenario, { property }).propertyValue).toBe(value);
});

test.each([
  [220_000_00, 400_000_00, 55],
  [80_000_32, 100_000_40, 80],
  [-1, 400_000_00, undefined],
])("a loan of %d cents on %d is %s %% of the value", (baseLoanAmountCents, purchasePriceAmountCents, ltv) => {
  expect(resolve({ baseLoanAmountCents, purchasePriceAmountCents }).facts.ltvPercent).toBe(ltv);
});

test("subordinate financing without a credit limit leaves the limit's ratios open", () => {
  const { facts } = resolve({}, { subordinateBalanceAmountCents: 20_000_00 });
  expect(facts).toMatchObject({ ltvPercent: 80, cltvPercent: 85 });
  expect([facts.hcltvPercent, facts.maximumLtvPercent, facts.subordinateFinancing]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

describe("payment", () => {
  test("adds up to the cent", () => {
    const payment = resolve().paymentAtRate(6.5)!;
    expect(payment.principalAndInterest).toBeCloseTo(2022.62, 2);
    expect(payment.total).toBeCloseTo(payment.principalAndInterest + 500 + 1600 / 12, 8);
    expect(payment).toMatchObject({ mortgageInsurance: 0, piti: payment.pitia });
    const groundRent = { amountCents: 12_000, frequency: "monthly" } as const;
    const leased = resolve({}, { property: { ...house, costs: { ...house.costs, groundRent } } });
    expect(leased.paymentAtRate(6.5)!.total).toBeCloseTo(payment.total + 120, 8);
  });

  test.each<[string, Partial<ScenarioTerms>, Partial<ScenarioSource>]>([
    ["a conventional premium above 80 %", { baseLoanAmountCents: 340_000_00 }, {}],
    ["the interest-only term", { interestOnlyTermMonths: undefined }, {}],
    ["the term", { maturityTermMonths: 0, amortizationTermMonths: 360, mortgageInsuranceMonthlyAmountCents: 100 }, {}],
    ["the program", { program: { family: "other" } }, {}],
    ["tax and value", { purchasePriceAmountCents: undefined }, { property: {} }],
  ])("waits for %s", (_, scenario, rest) => {
    const { facts, paymentAtRate } = resolve(scenario, rest);
    expect([paymentAtRate(6.5), facts.dtiPercent]).toEqual([undefined, undefined]);
  });

  test("a tax schedule on the loan replaces the property's tax", () => {
    const propertyTaxInstallments = [
      { id: "a", amountCents: 240_000 },
      { id: "b", amountCents: 240_000 },
    ];
    const { housing } = resolve({}, { loanHousingCosts: { propertyTaxInstallments } });
    expect(housing).toMatchObject({ monthlyTax: 400, taxIsEstimate: false, insuranceIsEstimate: true });
  });
});

test("qualifying ratios", () => {
  const interestOnly = resolve({
    interestOnlyTermMonths: 120,
    qualification: { qualifyingPaymentBasis: "fullyAmortizing" },
  });
  expect(interestOnly.facts.dtiPercent).toBeCloseTo(resolve().facts.dtiPercent!, 8);
  expect(resolve({}, { monthlyLiabilityAmountCents: undefined }).facts.dtiPercent).toBeUndefined();

  const property = { ...house, grossMonthlyRentAmountCents: 400_000 };
  // The rent that the lender accepts, or what is left of the gross rent.
  for (const rent of [{ acceptedMonthlyRentAmountCents: 300_000 }, { rentAdjustmentPercent: 25 }]) {
    const incomeMethod = { kind: "dscr", denominator: "PITIA", ...rent } as const;
    const rental = resolve({ qualification: { incomeMethod } }, { property });
    expect(rental.facts.dscr).toBeCloseTo(3000 / rental.paymentAtRate(6.5)!.total, 8);
  }
  expect(resolve().calculateDscr).toBeUndefined();
});

test("saved answers never stand in for the scenario or the property", () => {
  const answers = {
    "catalog:state": { type: "enum", value: "TX" },
    "catalog:loanPurpose": { type: "enum", value: "refi" },
    "catalog:itin": { type: "boolean", value: true },
  } as const;
  // An answer stays while no record states the fact.
  const { facts } = resolve({ purpose: undefined }, { pricing: { answers }, sourceFacts: { itin: undefined } });
  expect(facts).toMatchObject({ state: "OH", itin: true });
  expect(facts.loanPurpose).toBeUndefined();
});
