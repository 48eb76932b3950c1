import type { ScenarioSource } from "@velto/loan/scenarios/types";

const CENTS = 100;

const source: ScenarioSource = {
  scenario: {
    purpose: { kind: "refinance", cashOut: "CashOut" },
    program: { family: "conventional" },
    baseLoanAmountCents: 900_000 * CENTS,
    rate: { kind: "fixed", noteRatePercent: 6.5 },
    proposedPropertyUsageType: { value: "PrimaryResidence" },
    maturityTermMonths: 360,
    interestOnlyTermMonths: 0,
    lienPriorityType: "FirstLien",
  },
  property: {
    classification: { type: "singleFamily" },
    address: { stateCode: "ca" },
    countyName: "SAN DIEGO COUNTY",
    estimatedValueAmountCents: 1_300_000 * CENTS,
    costs: { propertyTax: { amountCents: 15_000 * CENTS, frequency: "annual" } },
  },
  subordinateBalanceAmountCents: 0,
  subordinateLimitAmountCents: 0,
  monthlyIncomeAmountCents: 20_000 * CENTS,
  monthlyLiabilityAmountCents: 500 * CENTS,
  at: Date.UTC(2026, 5, 1),
};

/** What the terms page asks for on each change of a scenario. */
export async function run() {
  const started = performance.now();
  const { INVESTOR_PRODUCTS_BY_ID } = await import("@velto/pricing/investor-products");
  const { evaluateInvestorProduct } = await import("@velto/pricing/eligibility");
  const { pricingFacts } = await import("@velto/pricing/pricing-facts");
  const load = performance.now() - started;

  const products = [...INVESTOR_PRODUCTS_BY_ID.values()];
  const evaluate = () => {
    const start = performance.now();
    const { facts } = pricingFacts(source);
    for (const product of products) evaluateInvestorProduct(product, facts);
    return performance.now() - start;
  };
  const first = evaluate();
  const median = Array.from({ length: 51 }, evaluate).toSorted((a, b) => a - b)[25]!;
  return [
    { name: "loading products and county limits, once", value: `${load.toFixed(1)} ms` },
    { name: "the first scenario after that", value: `${first.toFixed(1)} ms` },
    {
      name: `a scenario against ${products.length} products`,
      value: `${median.toFixed(1)} ms`,
      goal: "under 20 ms",
      ok: median < 20,
    },
  ];
}
