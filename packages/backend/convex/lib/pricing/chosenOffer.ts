import type { InternalProductRate } from "@velto/pricing/internal-products";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { scenarioMarket } from "./scenarioPricing";
import { scenarioSource } from "./scenarioSource";

/** Keeps with a chosen rate what it cost at that moment, and what its investor pays for the loan. */
export async function keepOffer(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  scenarioId: Id<"loanScenarios">,
): Promise<void> {
  const scenario = await ctx.db.get(scenarioId);
  if (!scenario) return;
  const saved = scenario.rate?.noteRatePercent;
  const { rates } = await scenarioMarket(ctx, await scenarioSource(ctx, loan, scenario));
  const chosen = rates.find(({ ratePercent }) => ratePercent === saved);
  const { pricing } = scenario;
  const compensation = chosen?.compensation;
  const offer = chosen && { ...chosen, quotedAt: Date.now() };
  if (chosen ?? pricing?.compensation ?? pricing?.offer)
    await ctx.db.patch(scenarioId, { pricing: { ...pricing, compensation, offer } });
}

/** What was quoted for the saved rate, and whether it costs something else by now. */
export function quotedOffer(
  { pricing, rate }: Doc<"loanScenarios">,
  today: InternalProductRate | undefined,
): { costPoints: number; quotedAt: number; isOutdated: boolean } | null {
  const offer = pricing?.offer;
  if (!offer || offer.ratePercent !== rate?.noteRatePercent) return null;
  const { costPoints, quotedAt } = offer;
  return { costPoints, quotedAt, isOutdated: today?.costPoints !== costPoints };
}
