import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import type { SequenceRunStep } from "../../schema/newLoanModels/validators/outboundSequences";

type Run = Doc<"sequenceRuns">;

export const stepRunsOf = (ctx: QueryCtx, runId: Id<"sequenceRuns">) =>
  ctx.db
    .query("outboundSequenceStepRuns")
    .withIndex("by_runId", (q) => q.eq("runId", runId))
    .collect();

export const runSummary = ({ _id, loanLabel, startedAt, status, exitReason, finishedAt }: Run) => ({
  runId: _id,
  loanLabel,
  startedAt,
  status,
  exitReason,
  finishedAt,
});

/** The plan with what has become of each of its steps. */
export async function runSteps(ctx: QueryCtx, run: Run): Promise<SequenceRunStep[]> {
  const carriedOut = new Map((await stepRunsOf(ctx, run._id)).map((stepRun) => [stepRun.stepId, stepRun]));
  return run.plannedSteps.map(({ step: _step, ...planned }) => {
    const stepRun = carriedOut.get(planned.stepId);
    if (!stepRun) return { ...planned, kind: run.status === "running" ? "waiting" : "notStarted" };
    const { _id: stepRunId, _creationTime, runId: _runId, ...rest } = stepRun;
    return { ...rest, stepRunId };
  });
}

/** Ends a run before its last step. What was already handed over can't be taken back. */
export async function endRun(ctx: MutationCtx, run: Run, exitReason: string): Promise<void> {
  const finishedAt = Date.now();
  await ctx.db.patch(run._id, {
    ...{ status: "exited", exitReason, finishedAt },
    ...{ paused: false, resumable: false, pausedAt: undefined, nextDueAt: undefined },
  });
  for (const { _id, kind } of await stepRunsOf(ctx, run._id))
    if (kind === "running") await ctx.db.patch(_id, { kind: "failed", error: exitReason, completedAt: finishedAt });
}
