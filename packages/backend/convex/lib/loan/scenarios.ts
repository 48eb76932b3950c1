import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { resolveLoanScenarioFacts } from "@velto/loan/scenarios/facts";
import { propertyFacts } from "./properties";

/** A scenario with its product's name and what it costs a month, in dollars. */
export async function scenarioRow(
  ctx: QueryCtx,
  scenario: Doc<"loanScenarios">,
  loan: Doc<"newLoans">,
  property: Doc<"loanProperties"> | null,
) {
  const product = scenario.internalProductId ? await ctx.db.get(scenario.internalProductId) : null;
  return { ...scenario, productName: product?.name, monthlyPayment: monthlyPayment(scenario, loan, property) };
}

function monthlyPayment(
  scenario: Doc<"loanScenarios">,
  loan: Doc<"newLoans">,
  property: Doc<"loanProperties"> | null,
): number | null {
  const rate = scenario.rate?.noteRatePercent;
  if (rate === undefined) return null;
  try {
    const facts = resolveLoanScenarioFacts({
      scenario,
      property: property ? propertyFacts(property) : undefined,
      pricing: { answers: scenario.pricingAnswers },
      subordinateBalanceAmountCents: 0,
      subordinateLimitAmountCents: 0,
      anticipatedClosingDate: loan.anticipatedClosingDate,
      loanHousingCosts: loan.housingCosts,
      at: Date.now(),
    });
    return facts.paymentAtRate(rate)?.total ?? null;
  } catch {
    // Terms that contradict each other are repaired on the terms page, which has to open for that.
    return null;
  }
}
