/*
 * Inserts one row of stop rules for the demo organisation, naming the lead and loan stages that
 * count, unless rules are already stored, in which case those stay untouched.
 */
import type { MutationCtx } from "../_generated/server";
import { storedStopRules } from "../lib/engagement/stopRules";
import type { Demo } from "./people";

/** Sequences end for borrowers who have decided. */
export async function addDemoStopRules(ctx: MutationCtx, { orgId }: Demo): Promise<void> {
  if (await storedStopRules(ctx, orgId)) return;
  await ctx.db.insert("engagementRules", {
    orgId,
    stopOnLeadStages: true,
    leadStages: ["committed"],
    stopOnLoanStages: true,
    loanStages: ["closing"],
    stopOnWithdrawnOrDenied: true,
    stopOnAppointmentScheduled: false,
  });
}
