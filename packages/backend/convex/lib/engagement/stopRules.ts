import { salesStage } from "@velto/loan/derived-standing";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
import { endRun } from "../loan/sequenceRuns";
import { without } from "../rows";

// When outreach to a borrower ends by itself.

type StopRules = Omit<Doc<"engagementRules">, "_id" | "_creationTime" | "orgId">;
type Standing = Pick<Doc<"newLoans">, "stage" | "state" | "salesMilestone">;

/** Nobody reminds a borrower who was refused or has withdrawn of an application. The rest is up to each organisation. */
export const FIRST_STOP_RULES: StopRules = {
  stopOnLeadStages: false,
  leadStages: [],
  stopOnLoanStages: false,
  loanStages: [],
  stopOnWithdrawnOrDenied: true,
  stopOnAppointmentScheduled: false,
};

export const storedStopRules = (ctx: QueryCtx, orgId: Id<"organizations">): Promise<Doc<"engagementRules"> | null> =>
  ctx.db
    .query("engagementRules")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .unique();

/** Those of a sequence, which may have its own. */
export async function stopRulesOf(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  sequenceId?: Id<"outboundSequences">,
): Promise<StopRules> {
  const own = sequenceId && (await ctx.db.get(sequenceId))?.stopRules;
  if (own) return own;
  const stored = await storedStopRules(ctx, orgId);
  return stored ? without(stored, "_id", "_creationTime", "orgId") : FIRST_STOP_RULES;
}

export async function changeStopRules(
  ctx: MutationCtx,
  orgId: Id<"organizations">,
  change: Partial<StopRules>,
): Promise<void> {
  const stored = await storedStopRules(ctx, orgId);
  if (stored) await ctx.db.patch(stored._id, change);
  else await ctx.db.insert("engagementRules", { orgId, ...FIRST_STOP_RULES, ...change });
}

/**
 * The rule that a loan meets, in the words that stand on an ended run. With `before` only what has changed since counts.
 * A sales stage says something about leads alone: every loan that was applied for is "committed".
 */
export function reasonToStop(rules: StopRules, loan: Standing, before?: Standing): string | undefined {
  const reached = (field: "stage" | "state") => before === undefined || before[field] !== loan[field];
  const { stage, state } = loan;
  const isLead = stage === "lead" || before?.stage === "lead";
  const leadStage = salesStage(loan);
  if (rules.stopOnLeadStages && isLead && !(before && salesStage(before) === leadStage))
    if (leadStage && rules.leadStages.includes(leadStage)) return "Lead stage reached";
  if (rules.stopOnLoanStages && reached("stage") && rules.loanStages.includes(stage)) return "Loan stage reached";
  if (rules.stopOnWithdrawnOrDenied && reached("state") && (state === "withdrawn" || state === "denied"))
    return "Loan withdrawn or denied";
  return undefined;
}

type Loan = Pick<Doc<"newLoans">, "_id" | "orgId">;

async function stopRuns(
  ctx: MutationCtx,
  loan: Loan,
  reasonUnder: (rules: StopRules) => string | undefined,
): Promise<void> {
  const runs = await ctx.db
    .query("sequenceRuns")
    .withIndex("by_loanId_status", (q) => q.eq("loanId", loan._id).eq("status", "running"))
    .collect();
  for (const run of runs) {
    const reason = reasonUnder(await stopRulesOf(ctx, loan.orgId, run.sequenceId));
    if (!reason) continue;
    await endRun(ctx, run, reason);
    await recordActivity(ctx, {
      loan,
      actor: { kind: "system", label: "Rules of engagement" },
      actionText: `ended the sequence ${run.sequenceName}: ${reason.charAt(0).toLowerCase()}${reason.slice(1)}`,
      event: { kind: "sequenceEnded" },
    });
  }
}

/** After a loan has changed. */
export async function stopOutreach(ctx: MutationCtx, loan: Loan & Standing, before: Standing): Promise<void> {
  const { stage, state, salesMilestone } = before;
  if (loan.stage === stage && loan.state === state && loan.salesMilestone === salesMilestone) return;
  await stopRuns(ctx, loan, (rules) => reasonToStop(rules, loan, before));
}

/** After a meeting with the loan's borrower was booked. One that is over is only entered for the record. */
export async function stopOutreachForAppointment(ctx: MutationCtx, loan: Loan, startsAt: number): Promise<void> {
  if (startsAt <= Date.now()) return;
  await stopRuns(ctx, loan, (rules) => (rules.stopOnAppointmentScheduled ? "Appointment scheduled" : undefined));
}
