import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { scenarioMarket } from "./scenarioPricing";
import { keepsFees } from "../loan/loanCopies";
import type { LoanChange } from "../triggers";
import { type SourceOfScenario, scenarioSource } from "./scenarioSource";

/** What the price of a rate depends on, as far as it changes after the rate was chosen. */
const basisOf = ({ scenario, property, qualifyingCreditScore }: SourceOfScenario): string => {
  const { baseLoanAmountCents, purchasePriceAmountCents, purpose, proposedPropertyUsageType: usage } = scenario;
  const value = [property?.estimatedValueAmountCents, purchasePriceAmountCents, baseLoanAmountCents];
  return JSON.stringify([qualifyingCreditScore, ...value, purpose?.kind, purpose?.cashOut, usage?.value]);
};

/** What the scenario's rate costs today. */
export const offerOf = async (ctx: QueryCtx, source: SourceOfScenario) => {
  const { rates } = await scenarioMarket(ctx, source);
  return rates.find(({ ratePercent }) => ratePercent === source.scenario.rate?.noteRatePercent);
};

/**
 * Keeps with a chosen rate what it cost at that moment, and what its investor pays for the loan. Points that came with the
 * rate go on following it.
 */
export async function keepOffer(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  scenarioId: Id<"loanScenarios">,
  { hasPoints }: { hasPoints: boolean },
): Promise<void> {
  const scenario = await ctx.db.get(scenarioId);
  if (!scenario) return;
  const source = await scenarioSource(ctx, loan, scenario);
  const chosen = await offerOf(ctx, source);
  const { pricing } = scenario;
  const compensation = chosen?.compensation;
  const pointsFor = chosen && hasPoints ? basisOf(source) : undefined;
  if (chosen ?? pricing?.compensation ?? pricing?.offer ?? pricing?.pointsFor)
    await ctx.db.patch(scenarioId, { pricing: { ...pricing, compensation, offer: chosen, pointsFor } });
}

/** Somebody who comes or goes may bring another score. What is typed about them changes no price. */
const changesPrice = ({ table, oldDoc, newDoc }: LoanChange["rows"][number]): boolean =>
  table === "loanPeople" ? !oldDoc || !newDoc : table !== "loanIncomes";

/** After another score, amount, value, purpose or use of the home: a quote with the points of before would be short. */
export async function updateChosenOffers(ctx: MutationCtx, { newLoan: loan, rows }: LoanChange): Promise<void> {
  if (!loan || keepsFees(loan) || !rows.some(changesPrice)) return;
  const scenarios = await ctx.db
    .query("loanScenarios")
    .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
    .collect();
  for (const scenario of scenarios) {
    const { pricing } = scenario;
    if (pricing?.pointsFor === undefined) continue;
    const source = await scenarioSource(ctx, loan, scenario);
    const pointsFor = basisOf(source);
    const offer = pointsFor === pricing.pointsFor ? undefined : await offerOf(ctx, source);
    if (!offer) continue;
    const collectedPointsPercent = Math.max(0, offer.costPoints);
    await ctx.db.patch(scenario._id, { pricing: { ...pricing, collectedPointsPercent, pointsFor } });
  }
}
