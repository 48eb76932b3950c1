import { occupancyFor } from "@velto/loan/scenarios/choices";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

// How the home is used stands with the property and with each scenario. The subject property and the active scenario say
// the same: whichever is set, the other one follows.

type Usage = Doc<"loanProperties">["usageType"];
type Occupancy = Pick<Doc<"loanScenarios">, "proposedPropertyUsageType">;

export async function updateScenarioOccupancy(
  ctx: MutationCtx,
  { activeScenarioId }: Doc<"newLoans">,
  usage: Usage,
): Promise<void> {
  const scenario = activeScenarioId && (await ctx.db.get(activeScenarioId));
  const occupancy = occupancyFor(usage);
  if (scenario && scenario.proposedPropertyUsageType?.value !== occupancy?.value)
    await ctx.db.patch(scenario._id, { proposedPropertyUsageType: occupancy, updatedAt: Date.now() });
}

export async function updateHomeUsage(
  ctx: MutationCtx,
  { subjectPropertyId }: Doc<"newLoans">,
  { proposedPropertyUsageType: occupancy }: Occupancy,
): Promise<void> {
  const home = subjectPropertyId && (await ctx.db.get(subjectPropertyId));
  if (home && occupancyFor(home.usageType)?.value !== occupancy?.value)
    await ctx.db.patch(home._id, { usageType: occupancy?.value, updatedAt: Date.now() });
}
