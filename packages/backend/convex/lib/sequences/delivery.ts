import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { primaryBorrowerOf } from "../loan/loanPeople";
import { closeRun, finishStep, MAY_HAVE_LEFT, type Run, stepRunOf } from "../loan/sequenceRuns";
import { addDraftTask, replyTasksOf, UNREAD } from "../tasks";
import { asSaid, handOverTo, saidBy } from "./answers";
import { senderOf } from "./sentByRun";

// What becomes of the texts and letters that runs have sent, and of what the agent has answered for them.

type Sent = Doc<"smsMessages"> | Doc<"emailMessages">;

async function findSender(ctx: MutationCtx, sent: Sent) {
  const { runId, stepId } = senderOf(ctx, sent);
  const run = runId && (await ctx.db.get(runId));
  const stepRun = run && stepId && (await stepRunOf(ctx, run._id, stepId));
  return { run, stepRun };
}

/** The telephone company or mail service has taken it; with an error it hasn't, or nobody knows. */
export async function noteHandOver(ctx: MutationCtx, sent: Sent, error?: string): Promise<void> {
  const { run, stepRun } = await findSender(ctx, sent);
  if (stepRun) await finishStep(ctx, stepRun._id, error === undefined ? { acceptedAt: Date.now() } : { error });
  if (!run || error === undefined) return;
  // An answer that may have reached the borrower already isn't offered as a draft.
  if (!stepRun) await answerInstead(ctx, run, error === MAY_HAVE_LEFT ? undefined : run.agentAnswer?.text);
  else if (error === MAY_HAVE_LEFT) await askWhetherToSend(ctx, run, sent);
}

/** The company took a text and couldn't hand it out: many a number that borrowers name belongs to a telephone on the wall. */
export async function noteLost(ctx: MutationCtx, text: Doc<"smsMessages">): Promise<void> {
  const { run, stepRun } = await findSender(ctx, text);
  if (run && !stepRun) await answerInstead(ctx, run);
  if (!run || stepRun?.kind !== "success") return;
  await ctx.db.patch(stepRun._id, { kind: "failed", error: "The text didn't reach the borrower's phone." });
  // With its last step a run counts as done before the company tells of the loss.
  if (run.status === "completed") await ctx.db.patch(run._id, { status: "running" });
  await closeRun(ctx, run._id);
}

/** It may have reached its borrower already: the officer decides whether it leaves. */
async function askWhetherToSend(ctx: MutationCtx, run: Run, sent: Sent): Promise<void> {
  const borrower = await primaryBorrowerOf(ctx, run.loanId);
  const { medium, subject, text } = await asSaid(ctx, sent);
  const note = `${MAY_HAVE_LEFT} Ask, or look whether they have answered.`;
  if (borrower) await addDraftTask(ctx, run, borrower, { medium, subject, text, note });
}

/**
 * A borrower whom the agent couldn't answer hears from the officer, unless they have written again and the officer has
 * their words.
 */
async function answerInstead(ctx: MutationCtx, run: Run, draft?: string): Promise<void> {
  if (!run.agentAnswer || run.status === "exited") return;
  const tasks = await replyTasksOf(ctx, run._id);
  const open = tasks.find((task) => task.status === "open");
  if (open && draft)
    await ctx.db.patch(open._id, { draft: { medium: run.agentAnswer.medium, text: draft, note: UNREAD } });
  if (tasks.length > 0) return;
  const { medium, asked: text, from, subject, at } = run.agentAnswer;
  // Their own words come with the answer.
  const said = (await saidBy(ctx, run)).filter(({ direction }) => direction !== "inbound");
  const answer = { from, medium, subject, words: [{ text, at: run.answeredAt ?? at }] };
  await handOverTo(ctx, run, answer, { said, agent: draft ? { text: draft } : undefined });
}
