import { deriveLoanHousingCharges } from "@velto/loan/fees/housing-charges";
import { resolveLoanFees } from "@velto/loan/fees/resolve";
import { summarizeLoanClosingCosts } from "@velto/loan/fees/summarize";
import { resolveLoanScenarioFacts } from "@velto/loan/scenarios/facts";
import type { ScenarioTerms } from "@velto/loan/scenarios/types";

const SCENARIOS = 1000;
const at = Date.UTC(2026, 0, 1);

/** Facts, housing charges and closing costs of one scenario, as a pricing page asks for them. */
function calculate(loanAmount: number) {
  const scenario: ScenarioTerms = {
    purpose: { kind: "purchase" },
    program: { family: "fha" },
    baseLoanAmountCents: loanAmount * 100,
    purchasePriceAmountCents: loanAmount * 120,
    rate: { kind: "fixed", noteRatePercent: 6.5 },
    maturityTermMonths: 360,
    interestOnlyTermMonths: 0,
    escrowElection: "all",
  };
  const { housing } = resolveLoanScenarioFacts({
    scenario,
    at,
    monthlyIncomeAmountCents: 1_000_000,
    monthlyLiabilityAmountCents: 0,
  });
  const { charges, warnings } = deriveLoanHousingCharges(scenario, housing);
  const fees = resolveLoanFees({ derived: charges, lenderCreditAmountCents: 0, now: at, sources: [] });
  return summarizeLoanClosingCosts(fees, warnings, {
    loanAmountCents: loanAmount * 100,
    purchasePriceAmountCents: loanAmount * 120,
    projectedPayoffsAmountCents: 0,
  });
}

export async function run() {
  calculate(100_000);
  const start = performance.now();
  for (let i = 0; i < SCENARIOS; i++) calculate(100_000 + i * 500);
  const total = performance.now() - start;
  return [
    {
      name: "facts and fees of one scenario",
      value: `${(total / SCENARIOS).toFixed(3)} ms`,
      goal: "under 1 ms",
      ok: total / SCENARIOS < 1,
    },
    { name: "1,000 scenarios in one go", value: `${total.toFixed(0)} ms`, goal: "under 500 ms", ok: total < 500 },
  ];
}
