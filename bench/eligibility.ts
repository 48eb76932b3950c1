import type { PricingInputs } from "@velto/definitions/pricing-inputs";

const loan: PricingInputs = {
  loanPurpose: "refiCashOut",
  loanAmount: 900_000,
  termMonths: 360,
  rateType: "fixed",
  interestOnly: false,
  lienPosition: "first",
  ltvPercent: 70,
  maximumLtvPercent: 70,
  occupancy: "primary",
  propertyType: "singleFamily",
  numberOfUnits: 1,
  state: "CA",
  county: "San Diego",
};

/** What the terms page asks for on each change of a scenario. */
export async function run() {
  const started = performance.now();
  const { INVESTOR_PRODUCTS_BY_ID } = await import("@velto/pricing/investor-products");
  const { evaluateInvestorProduct, loanLimitFacts } = await import("@velto/pricing/eligibility");
  const load = performance.now() - started;

  const products = [...INVESTOR_PRODUCTS_BY_ID.values()];
  const evaluate = () => {
    const start = performance.now();
    const facts = { ...loan, ...loanLimitFacts(loan) };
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
