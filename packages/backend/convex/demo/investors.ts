/*
 * Inserts three compensation agreements for one organization, dated backwards from the demo's
 * `now`. What they share lies in one object, and each row adds its investor, rate and archive
 * flag.
 */
import { states } from "@velto/definitions/us-states";
import type { MutationCtx } from "../_generated/server";
import { DAY } from "./facts";
import type { Demo } from "./people";

/** The investors' compensation agreements, one of which was replaced. */
export async function addDemoCompensation(ctx: MutationCtx, { orgId, now }: Demo): Promise<void> {
  const common = {
    orgId,
    states: Object.fromEntries(states.map((state) => [state, true])),
    appliesToAllStates: true,
    applyForPurchase: true,
    applyForRefinance: true,
    minimumCompensation: 2500,
    maximumCompensation: 12_500,
  };
  // Investor 3038 appears twice: 1.75 from 200 days ago is archived, and 2 from 45 days ago is in
  // force.
  const agreements = [
    { investorNmlsId: "3038", compensation: 1.75, isArchived: true, days: 200 },
    { investorNmlsId: "3038", compensation: 2, isArchived: false, days: 45 },
    { investorNmlsId: "3030", compensation: 1.875, isArchived: false, days: 90, teamIdentifier: "RIV" },
  ];
  // `days` is taken out here because only the date computed from it is stored.
  for (const { days, ...agreement } of agreements)
    await ctx.db.insert("brokerCompensations", {
      ...common,
      ...agreement,
      effectiveDate: new Date(now - days * DAY).toISOString(),
    });
}
