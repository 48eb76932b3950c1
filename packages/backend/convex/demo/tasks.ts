import { formatLoanKey } from "@velto/loan/loan-key";
import type { Doc, Id } from "../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../_generated/server";
import { numberOf } from "../lib/calls/numberPools";
import { peopleOf } from "../lib/loan/loanPeople";
import { addCallBackTask, addReplyTask, previewOf } from "../lib/tasks";
import { keepSound, spokenWav } from "./calls";
import { DAY, demoBorrowers } from "./facts";
import { DEMO_LOANS } from "./loanTable";
import { loanWithKey } from "./loans";
import type { Demo, Member } from "./people";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

interface DemoAnswer {
  loanKey: string;
  ago: number;
  /** The sequence's question to which the borrower answered. */
  asked: string;
  text: string;
  /** Set for an e-mail; without it the message is a text. */
  subject?: string;
  /** The officer's answer, with which the task was done. */
  done?: string;
}

const OPEN: readonly DemoAnswer[] = [
  {
    loanKey: "LAK-024",
    ago: 3 * DAY,
    asked: "Thanks for asking about a home loan! When is a good time to talk?",
    text: "Please don't text me any more, I've found somebody else.",
  },
  {
    loanKey: "LAK-009",
    ago: 26 * HOUR,
    subject: "Your application",
    asked: "Your application is saved. Two pages are left.",
    text: "Hi Nora,\n\nthe page about my second job asks for a start date. Is the year enough?\n\nThanks,\nJosé",
  },
  {
    loanKey: "LAK-018",
    ago: 5 * HOUR,
    asked: "You're nearly done with your application. Shall we finish it together?",
    text: "That would help. I'm free tomorrow between 9 and 11.",
  },
  {
    loanKey: "LAK-005",
    ago: 2 * HOUR,
    asked: "Do you have any questions so far?",
    text: "Yes! How much would we need to put down on a 420k house?",
  },
  {
    loanKey: "LAK-001",
    ago: 35 * MINUTE,
    asked: "Thanks for asking about a home loan! When is a good time to talk?",
    text: "Hi Nora, any time after four works. Should I have my pay stubs ready?",
  },
];

const DONE: readonly Omit<DemoAnswer, "loanKey" | "ago">[] = [
  {
    asked: "Do you have any questions so far?",
    text: "What is the difference between the rate and the APR?",
    done: "The APR also counts the fees. I'm sending you both side by side.",
  },
  {
    asked: "How is the new home? I'm here if anything comes up with your loan.",
    text: "We love it! Can we still change the date of the monthly payment?",
    done: "Glad to hear it! Yes, your servicer can move it. Their number is on your statement.",
  },
  {
    asked: "I can check today's rates for you at any time.",
    text: "Yes please, for 30 and 15 years.",
    subject: "Still looking?",
    done: "Here you go: both are attached to your application now. Call me when you've had a look.",
  },
  {
    asked: "You're nearly done with your application. Shall we finish it together?",
    text: "Done just now, I think. Can you check?",
    done: "Everything is there. Thank you!",
  },
];

const NORAS = ["LAK-003", "LAK-011", "LAK-016", "LAK-017", "LAK-019", "LAK-021", "LAK-022", "LAK-025", "LAK-027"];
const COMPLETED = 22;
const OTHERS = ["LAK-002", "LAK-004", "LAK-006", "RIV-002", "RIV-003", "RIV-004"];

/** A voicemail, as the telephone company records it. */
export const storeMessage = ({ storage }: ActionCtx): Promise<Id<"_storage">> => storage.store(spokenWav(9, 240));

/** The borrowers' answers to sequences, and their calls that wait for the officer. */
export async function addDemoTasks(ctx: MutationCtx, demo: Demo, message: Id<"_storage">): Promise<void> {
  const { orgId, members, now } = demo;
  const nora = members.get("nora");
  if (!nora) return;
  for (let index = COMPLETED; index > 0; index -= 1) {
    const loanKey = NORAS[index % NORAS.length]!;
    await addAnswer(ctx, demo, { ...DONE[index % DONE.length]!, loanKey, ago: index * 1.7 * DAY + HOUR });
  }
  for (const [index, loanKey] of OTHERS.entries())
    await addAnswer(ctx, demo, { ...DONE[index % 3]!, loanKey, ago: (index + 1) * 5 * HOUR, done: undefined });
  for (const answer of OPEN) await addAnswer(ctx, demo, answer);
  const refusing = await loanWithKey(ctx, orgId, "LAK-024");
  if (refusing) await forgetAddress(ctx, refusing);
  // Stored after all other calls, one by one: the history shows calls in the order of their rows.
  const voicemailKey = await keepSound(ctx, nora, "voicemail", message);
  await addMissedCall(ctx, nora, "LAK-030", now - 40 * MINUTE, {
    voicemailKey,
    transcription: "Hi Nora, it's Camila. We have a question about the gift letter. Please call back.",
  });
  await addMissedCall(ctx, nora, "LAK-022", now - 25 * MINUTE);
}

/** The loan's latest run; for a loan without one, a run like those of others. */
async function lastRun(ctx: MutationCtx, loan: Doc<"newLoans">, at: number): Promise<Doc<"sequenceRuns"> | null> {
  const runs = await ctx.db
    .query("sequenceRuns")
    .withIndex("by_loanId_status", (q) => q.eq("loanId", loan._id))
    .collect();
  const last = runs.toSorted((a, b) => b.startedAt - a.startedAt)[0];
  if (last) return last;
  const other = await ctx.db
    .query("sequenceRuns")
    .filter((q) => q.and(q.eq(q.field("orgId"), loan.orgId), q.eq(q.field("status"), "completed")))
    .first();
  if (!other) return null;
  const { _id, _creationTime, ...run } = other;
  const id = await ctx.db.insert("sequenceRuns", {
    ...run,
    loanId: loan._id,
    requestId: crypto.randomUUID(),
    startedAt: at - 10 * DAY,
    finishedAt: at - DAY,
  });
  return ctx.db.get(id);
}

async function addAnswer(ctx: MutationCtx, { orgId, now }: Demo, answer: DemoAnswer): Promise<void> {
  const { loanKey, ago, asked, text, subject, done } = answer;
  const at = Math.round(now - ago);
  const loan = await loanWithKey(ctx, orgId, loanKey);
  const run = loan && (await lastRun(ctx, loan, at));
  const [person] = loan ? await peopleOf(ctx, loan._id) : [];
  if (!run || !person) return;
  const medium = subject ? "email" : "sms";
  const from = (subject ? person.email : person.mobilePhone) ?? "";
  const taskId = await addReplyTask(ctx, run, { from, medium, words: [{ text, at }], subject }, [
    { medium, text: asked, at: at - 3 * HOUR, ...(subject && { subject }) },
  ]);
  if (!done) return;
  const officer = loan.assignedLoanOfficerId && (await ctx.db.get(loan.assignedLoanOfficerId));
  const doneAt = at + 25 * MINUTE;
  await ctx.db.insert("taskMessages", {
    taskId,
    direction: "outbound",
    medium,
    status: "sent",
    text: done,
    timestamp: doneAt,
    ...(officer && { senderId: officer._id, senderName: officer.fullName }),
  });
  const lastMessagePreview = previewOf(done);
  await ctx.db.patch(taskId, { status: "completed", completedAt: doneAt, updatedAt: doneAt, lastMessagePreview });
}

/**
 * A borrower without an e-mail address who has refused texts can't be answered. An address that a member has entered
 * since stays.
 */
async function forgetAddress(ctx: MutationCtx, loan: Doc<"newLoans">): Promise<void> {
  const [person] = await peopleOf(ctx, loan._id);
  const line = DEMO_LOANS.findIndex(({ key }) => key === formatLoanKey(loan));
  const made = demoBorrowers(DEMO_LOANS[line]!, line + 1)[0]?.email;
  if (!person || person.email !== made) return;
  await ctx.db.patch(person._id, { email: undefined });
}

async function addMissedCall(
  ctx: MutationCtx,
  { _id: membershipId, orgId }: Member,
  loanKey: string,
  at: number,
  voicemail: { voicemailKey?: string; transcription?: string } = {},
): Promise<void> {
  const loan = await loanWithKey(ctx, orgId, loanKey);
  const [person] = loan ? await peopleOf(ctx, loan._id) : [];
  const own = await numberOf(ctx, membershipId);
  if (!loan || !own || !person?.mobilePhone) return;
  const from = person.mobilePhone;
  const id = await ctx.db.insert("phoneCalls", {
    orgId,
    membershipId,
    loanId: loan._id,
    direction: "inbound",
    from,
    to: own.number,
    externalNumber: from,
    displayName: person.fullName,
    status: "completed",
    recordings: [],
    startedAt: at - 40_000,
    endedAt: at,
    terminalStatus: voicemail.voicemailKey ? "voicemail" : "missed",
    ...voicemail,
  });
  await addCallBackTask(ctx, (await ctx.db.get(id))!, loan);
}
