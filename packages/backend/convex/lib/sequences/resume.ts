import type { MutationCtx } from "../../_generated/server";
import { queueDial } from "../calls/dials";
import { type Run, stepRunsOf, wakeSoon } from "../loan/sequenceRuns";
import { scheduleHandOver } from "../messages/handOver";
import { askAgain } from "../messages/sendMail";

/** Goes on where a run was interrupted. What was due meanwhile is late by as long as the pause. */
export async function resume(ctx: MutationCtx, run: Run): Promise<void> {
  const pause = run.pausedAt === undefined ? 0 : Date.now() - run.pausedAt;
  const nextDueAt = run.nextDueAt === undefined ? undefined : run.nextDueAt + pause;
  await ctx.db.patch(run._id, { paused: false, resumable: false, pausedAt: undefined, nextDueAt });
  await wakeSoon(ctx, run._id, nextDueAt);
  for (const stepRun of await stepRunsOf(ctx, run._id)) {
    const { _id, kind, messageId, letterId } = stepRun;
    if (kind !== "running") continue;
    const text = messageId && (await ctx.db.get(messageId));
    if (text?.submissionState === "queued") await scheduleHandOver(ctx, text);
    if (letterId) await askAgain(ctx, letterId);
    const dial = await ctx.db
      .query("pendingDials")
      .withIndex("by_stepRunId", (q) => q.eq("stepRunId", _id))
      .first();
    if (dial?.state !== "queued" && dial?.state !== "resting") continue;
    const dueAt = dial.dueAt + pause;
    await ctx.db.patch(dial._id, { dueAt });
    await queueDial(ctx, { ...dial, dueAt });
  }
}
