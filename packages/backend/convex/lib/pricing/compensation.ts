import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { scenarioMarket } from "./scenarioPricing";
import { scenarioSource } from "./scenarioSource";

/** Keeps with a chosen rate what its investor pays for the loan. */
export async function keepCompensation(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  scenarioId: Id<"loanScenarios">,
): Promise<void> {
  const scenario = await ctx.db.get(scenarioId);
  if (!scenario) return;
  const saved = scenario.rate?.noteRatePercent;
  const { rates } = await scenarioMarket(ctx, await scenarioSource(ctx, loan, scenario));
  const compensation = rates.find(({ ratePercent }) => ratePercent === saved)?.compensation;
  if (compensation ?? scenario.pricing?.compensation)
    await ctx.db.patch(scenarioId, { pricing: { ...scenario.pricing, compensation } });
}
