import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
import { applicationFor } from "../loan/applications";
import { endRun, type Run, runningRunsOf, stepRunsOf } from "../loan/sequenceRuns";
import { notify } from "../notifications/notify";
import { addReplyTask } from "../tasks";
import { holdRun } from "./holdRuns";

interface Answer {
  contact: Doc<"contacts"> | null;
  /** The number or address it came from. */
  from: string;
  medium: "sms" | "email";
  text: string;
  subject?: string;
}

type Said = NonNullable<Parameters<typeof addReplyTask>[3]>;

/** What a run has written so far, the oldest first. */
async function saidBy(ctx: QueryCtx, { _id: runId }: Run): Promise<Said> {
  const messages = await Promise.all(
    (await stepRunsOf(ctx, runId)).map(async ({ messageId, letterId }) => {
      const text = messageId && (await ctx.db.get(messageId));
      const letter = letterId && (await ctx.db.get(letterId));
      if (text) return { medium: "sms" as const, text: text.body ?? "", at: text.createdAt };
      return letter && { medium: "email" as const, text: letter.message, at: Date.parse(letter.timestamp) };
    }),
  );
  return messages.filter((message) => message !== undefined && message !== null).toSorted((a, b) => a.at - b.at);
}

/**
 * A borrower has answered what a sequence wrote: all sequences of the loan wait until somebody has looked at it, and the
 * one that wrote last hands the conversation over.
 */
export async function followAnswer(ctx: MutationCtx, loanId: Id<"newLoans">, answer: Answer): Promise<void> {
  const runs = await Promise.all(
    (await runningRunsOf(ctx, loanId)).map(async (run) => ({ run, said: await saidBy(ctx, run) })),
  );
  const answered = runs
    .filter(({ said }) => said.length > 0)
    .toSorted((a, b) => b.said.at(-1)!.at - a.said.at(-1)!.at)[0];
  const loan = await ctx.db.get(loanId);
  if (!answered || !loan) return;
  for (const { run } of runs) if (!run.paused) await holdRun(ctx, run, true);
  await addReplyTask(ctx, answered.run, answer, answered.said);
  const { run } = answered;
  const activityId = await recordActivity(ctx, {
    ...{ loan, actor: { kind: "system", label: run.sequenceName }, event: { kind: "sequencePaused" } },
    actionText: "waits, because the borrower answered",
  });
  await notify(ctx, {
    membershipIds: loan.assignedLoanOfficerId ? [loan.assignedLoanOfficerId] : [],
    payload: {
      ...{ kind: "smsHandoff", appId: await applicationFor(ctx, loan), activityId, sequenceRunId: run._id },
      ...{ borrowerName: loan.borrowerName, reason: "The borrower answered." },
      ...{ loanNumber: Number(loan.loanNumber), teamIdentifier: loan.teamIdentifier },
    },
    ...{ subjectId: run._id, loan },
  });
}

/** Whoever wants no more texts hears nothing more from a sequence at all. */
export async function endRunsFor(ctx: MutationCtx, { _id: contactId }: Doc<"contacts">): Promise<void> {
  const people = await ctx.db
    .query("loanPeople")
    .withIndex("by_contactId", (q) => q.eq("contactId", contactId))
    .collect();
  for (const { loanId, borrower } of people) {
    const loan = borrower?.isPrimary && (await ctx.db.get(loanId));
    if (!loan) continue;
    for (const run of await runningRunsOf(ctx, loanId)) {
      await endRun(ctx, run, "Borrower opted out");
      await recordActivity(ctx, {
        ...{ loan, actor: { kind: "system", label: run.sequenceName }, event: { kind: "sequenceEnded" } },
        actionText: "ended, because the borrower opted out",
      });
    }
  }
}
