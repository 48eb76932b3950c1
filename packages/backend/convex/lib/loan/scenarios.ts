import { attempt } from "@velto/pricing/pricing-facts";
import { resolveLoanScenarioFacts } from "@velto/loan/scenarios/facts";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { paymentSource } from "../pricing/scenarioSource";

/** A scenario with its product's name and what it costs a month, in dollars. */
export async function scenarioRow(
  ctx: QueryCtx,
  stored: Doc<"loanScenarios">,
  loan: Doc<"newLoans">,
  property: Doc<"loanProperties"> | null,
) {
  const source = await paymentSource(ctx, loan, stored, property);
  const { scenario, product } = source;
  const rate = scenario.rate?.noteRatePercent;
  const payment = attempt(() =>
    rate === undefined ? undefined : resolveLoanScenarioFacts(source).paymentAtRate(rate),
  );
  const monthlyPayment = ("result" in payment && payment.result?.total) || null;
  return { ...scenario, productName: product?.name, monthlyPayment };
}
