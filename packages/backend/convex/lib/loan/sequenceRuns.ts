import { formatLoanKey } from "@velto/loan/loan-key";
import { waitMinutes } from "@velto/sequences/group-sequence-steps";
import type { OutboundSequenceStep, SequenceRunStep } from "@velto/sequences/outbound-sequences";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { askAgain } from "../messages/sendMail";
import { without } from "../rows";
import { recordActivity } from "./activity";

export type Run = Doc<"sequenceRuns">;
export type StepRun = Doc<"outboundSequenceStepRuns">;

export const stepRunsOf = (ctx: QueryCtx, runId: Id<"sequenceRuns">) =>
  ctx.db
    .query("outboundSequenceStepRuns")
    .withIndex("by_runId", (q) => q.eq("runId", runId))
    .collect();

/** What has become of one of its steps, if it has begun. */
export const stepRunOf = async (ctx: QueryCtx, runId: Id<"sequenceRuns">, stepId: StepRun["stepId"]) =>
  (await stepRunsOf(ctx, runId)).find((stepRun) => stepRun.stepId === stepId);

/** All runs of some loans, or those in a state. */
export async function runsOf(
  ctx: QueryCtx,
  loanIds: readonly Id<"newLoans">[],
  status?: Run["status"],
): Promise<Run[]> {
  const runs = [...new Set(loanIds)].map((loanId) =>
    ctx.db
      .query("sequenceRuns")
      .withIndex("by_loanId_status", (q) =>
        status ? q.eq("loanId", loanId).eq("status", status) : q.eq("loanId", loanId),
      )
      .collect(),
  );
  return (await Promise.all(runs)).flat();
}

export const runningRunsOf = (ctx: QueryCtx, ...loanIds: readonly Id<"newLoans">[]): Promise<Run[]> =>
  runsOf(ctx, loanIds, "running");

/** A loan as lists of runs name it. */
export const loanLabel = (loan: Doc<"newLoans">): string => `${formatLoanKey(loan)} ${loan.borrowerName}`.trim();

export const runSummary = ({ _id, startedAt, status, paused, exitReason, finishedAt }: Run, loan: Doc<"newLoans">) => ({
  runId: _id,
  loanLabel: loanLabel(loan),
  startedAt,
  status,
  paused,
  exitReason,
  finishedAt,
});

/** The plan with what has become of each of its steps. */
export async function runSteps(ctx: QueryCtx, run: Run): Promise<SequenceRunStep[]> {
  const carriedOut = new Map((await stepRunsOf(ctx, run._id)).map((stepRun) => [stepRun.stepId, stepRun]));
  return run.plannedSteps.map(({ step: _step, ...planned }) => {
    const stepRun = carriedOut.get(planned.stepId);
    if (!stepRun) return { ...planned, kind: run.status === "running" ? "waiting" : "notStarted" };
    const { _id: stepRunId, ...rest } = without(
      stepRun,
      "_creationTime",
      "runId",
      "messageId",
      "letterId",
      "contactId",
    );
    return { ...rest, stepRunId };
  });
}

const MINUTE = 60_000;

export const waitOf = ({ wait }: Pick<OutboundSequenceStep, "wait">): number => waitMinutes(wait) * MINUTE;

/** Due times are polled each minute. What falls due before the next time has a timer of its own. */
export async function wakeSoon(ctx: MutationCtx, runId: Id<"sequenceRuns">, dueAt: number | undefined): Promise<void> {
  const rest = (dueAt ?? Infinity) - Date.now();
  if (rest < MINUTE) await ctx.scheduler.runAfter(Math.max(rest, 0), internal.sequenceSteps.carryOut, { runId });
}

export const holdRun = (ctx: MutationCtx, { _id, pausedAt = Date.now() }: Run, resumable: boolean) =>
  ctx.db.patch(_id, { paused: true, resumable, pausedAt });

/** A paused loan holds its sequences. Once it is active again, a member decides whether they go on. */
export async function holdRunsOf(ctx: MutationCtx, loan: Doc<"newLoans">, before: Doc<"newLoans">): Promise<void> {
  if (loan.state === before.state || (loan.state !== "paused" && before.state !== "paused")) return;
  const isActive = loan.state !== "paused";
  for (const run of await runningRunsOf(ctx, loan._id)) if (run.paused || !isActive) await holdRun(ctx, run, isActive);
}

/** What ends with a run: its leads in the dialer, and texts and letters that haven't been handed over yet. */
async function withdraw(ctx: MutationCtx, { _id, messageId, letterId }: StepRun, reason: string): Promise<void> {
  const dial = await ctx.db
    .query("pendingDials")
    .withIndex("by_stepRunId", (q) => q.eq("stepRunId", _id))
    .first();
  if (dial && dial.state !== "started" && dial.state !== "ended")
    await ctx.db.patch(dial._id, { state: "ended", outcome: "withdrawn" });
  const message = messageId && (await ctx.db.get(messageId));
  if (message?.submissionState === "queued")
    await ctx.db.patch(message._id, { submissionState: "failed", submitError: reason, updatedAt: Date.now() });
  if (letterId) await askAgain(ctx, letterId);
}

/** Ends a run before its last step. What was already handed over can't be taken back. */
export async function endRun(
  ctx: MutationCtx,
  run: Run,
  reason: string,
  status: "exited" | "failed" = "exited",
): Promise<void> {
  const finishedAt = Date.now();
  await ctx.db.patch(run._id, {
    status,
    finishedAt,
    ...(status === "exited" ? { exitReason: reason } : { error: reason }),
    paused: false,
    resumable: false,
    pausedAt: undefined,
    nextDueAt: undefined,
  });
  for (const stepRun of await stepRunsOf(ctx, run._id)) {
    if (stepRun.kind !== "running") continue;
    await ctx.db.patch(stepRun._id, { kind: "failed", error: reason, completedAt: finishedAt });
    await withdraw(ctx, stepRun, reason);
  }
}

const MOST_FAILURES = 3;

/** Why a call step is over that no member got to. The run goes on: nothing is wrong with the number. */
export const UNCALLED = "Nobody called within three days.";

/** Why a text or letter isn't sent again that may have left before the program was away. The officer decides. */
export const MAY_HAVE_LEFT = "It may have reached them already.";

/** Why a message didn't leave whose draft a member has read and not sent. */
export const DISMISSED = "Its draft was dismissed.";

/** The officer decides on these, so that they don't count as failures of the run. */
const isLeftToOfficer = ({ error }: StepRun) => error === MAY_HAVE_LEFT || error === DISMISSED;

/** A step has come to its end, and with the last one its run. */
export async function finishStep(
  ctx: MutationCtx,
  stepRunId: Id<"outboundSequenceStepRuns">,
  outcome: { error: string } | { acceptedAt?: number },
): Promise<void> {
  const stepRun = await ctx.db.get(stepRunId);
  if (stepRun?.kind !== "running") return;
  const kind = "error" in outcome ? ("failed" as const) : ("success" as const);
  await ctx.db.patch(stepRunId, { error: undefined, ...outcome, kind, completedAt: Date.now() });
  await closeRun(ctx, stepRun.runId);
}

/** Tells the loan's log what a sequence does by itself. */
export const noteRun = (
  ctx: MutationCtx,
  { loanId, orgId, sequenceName }: Run,
  kind: "sequenceEnded" | "sequencePaused" | "sequenceAnswered",
  actionText: string,
  mergeKey?: string,
) =>
  recordActivity(ctx, {
    loan: { _id: loanId, orgId },
    actor: { kind: "system", label: sequenceName },
    event: { kind },
    actionText,
    mergeKey,
  });

/** Ends a run that reaches nobody. */
async function failRun(ctx: MutationCtx, run: Run, reason: string): Promise<void> {
  await endRun(ctx, run, reason, "failed");
  await noteRun(ctx, run, "sequenceEnded", `failed: ${reason.charAt(0).toLowerCase()}${reason.slice(1, -1)}`);
}

/** Ends a run that has nothing more to do, or that reaches nobody. */
export async function closeRun(ctx: MutationCtx, runId: Id<"sequenceRuns">): Promise<void> {
  const run = await ctx.db.get(runId);
  if (run?.status !== "running") return;
  const stepRuns = await stepRunsOf(ctx, runId);
  let failures = 0;
  for (const { stepId } of run.plannedSteps) {
    const stepRun = stepRuns.find((one) => one.stepId === stepId);
    if (stepRun && (stepRun.error === UNCALLED || isLeftToOfficer(stepRun))) continue;
    failures = stepRun?.kind === "failed" ? failures + 1 : 0;
    if (failures === MOST_FAILURES) return failRun(ctx, run, "Three steps in a row could not be sent.");
  }
  const isDone = run.nextIndex >= run.plannedSteps.length && stepRuns.every(({ kind }) => kind !== "running");
  if (!isDone) return;
  if (stepRuns.every((stepRun) => stepRun.kind === "failed" && !isLeftToOfficer(stepRun)))
    return failRun(ctx, run, "None of the steps could be carried out.");
  await ctx.db.patch(runId, { status: "completed", finishedAt: Date.now(), nextDueAt: undefined });
}
