import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { type Absence, absencesAfter } from "../absence";
import { waitOf } from "../loan/sequenceRuns";

/** A text or letter of a run is known by the run and its step, so that a repeat after a crash finds the first one. */
export const sentId = (runId: Id<"sequenceRuns">, what: Id<"outboundSequenceSteps"> | "answer") => `${runId}:${what}`;

export type Sent = Pick<Doc<"smsMessages"> | Doc<"emailMessages">, "clientMessageId">;

/** The run that has sent something, and for which step: what the agent answers belongs to none. Members' own have no run. */
export function senderOf({ db }: QueryCtx, { clientMessageId = "" }: Sent) {
  const [id = "", what = ""] = clientMessageId.split(":");
  return { runId: db.normalizeId("sequenceRuns", id), stepId: db.normalizeId("outboundSequenceSteps", what) };
}

/**
 * The absences in which a text or letter may have left already. Nights and pauses only make a step later than its
 * waits.
 */
export async function missedFor(ctx: QueryCtx, sent: Sent, writtenAt: number): Promise<Absence[]> {
  const { runId, stepId } = senderOf(ctx, sent);
  const run = runId && stepId && (await ctx.db.get(runId));
  if (!run) return absencesAfter(ctx, writtenAt);
  const place = run.plannedSteps.findIndex((planned) => planned.stepId === stepId);
  const waits = run.plannedSteps.slice(0, place + 1).map(waitOf);
  const dueAt = waits.reduce((at, wait) => at + wait, run.startedAt);
  return absencesAfter(ctx, dueAt);
}
