import { LONGEST } from "@velto/definitions/limits";
import { worksHere } from "@velto/definitions/rights";
import {
  type Channel,
  fillMessage,
  findGenerations,
  type Generation,
  messageText,
  parseMessage,
  refuseOpenTags,
  tagsIn,
  UnwrittenPassage,
} from "@velto/sequences/message";
import { letterEnding, withStopOffer } from "@velto/sequences/endings";
import { messageHtml } from "@velto/sequences/message-html";
import type { OutboundSequenceStep } from "@velto/sequences/outbound-sequences";
import { formatPhone, parseAnyPhone } from "@velto/utils/phone";
import { RuleError } from "@velto/utils/rule-error";
import { ConvexError } from "convex/values";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { LONGEST_THINKING } from "../../partners/languageModel";
import { addDial } from "../calls/waitingDials";
import { mayRunSend } from "../engagement/mayContact";
import { fail } from "../errors";
import {
  closeRun,
  endRun,
  holdRun,
  type Run,
  type StepRun,
  stepRunOf,
  stepRunsOf,
  waitOf,
  wakeSoon,
} from "../loan/sequenceRuns";
import { primaryBorrowerOf } from "../loan/loanPeople";
import { sendLetter } from "../messages/sendLetter";
import { sendText } from "../messages/sendText";
import { without } from "../rows";
import { addDraftTask, UNREAD } from "../tasks";
import { loanFacts } from "./loanFacts";
import { sentId } from "./sentByRun";

type Planned = Run["plannedSteps"][number];

/** The passages that could be written for a step, by their ids. */
export interface Written {
  stepId: Id<"outboundSequenceSteps">;
  texts: Record<string, string>;
  /** Passages that only the officer may send. */
  drafts?: Record<string, string> | undefined;
}

const HOUR = 3_600_000;

/** Language models are away at times. What they have to write is worth waiting for, though not for ever. */
const FIRST_PAUSE = 5 * 60_000;
const LONGEST_PAUSE = HOUR / 2;
const LONGEST_ABSENCE = 4 * HOUR;

/**
 * Carries out the step of a run that is due, and sets the time of the next. Everything that may end or hold a run is asked
 * in the transaction that sends.
 */
export async function carryOut(ctx: MutationCtx, runId: Id<"sequenceRuns">, written?: Written): Promise<void> {
  const now = Date.now();
  const run = await ctx.db.get(runId);
  if (run?.status !== "running" || run.paused || run.nextDueAt === undefined || run.nextDueAt > now) return;
  const planned = run.plannedSteps[run.nextIndex]!;
  const loan = (await ctx.db.get(run.loanId))!;
  const permission = await mayRunSend(ctx, run, { medium: planned.type, stepId: planned.stepId });
  if (permission.kind === "never" && permission.otherWays) return leaveOut(ctx, run, planned, permission.reason);
  if (permission.kind === "never") return endRun(ctx, run, permission.reason);
  if (permission.kind === "paused") return holdRun(ctx, run, false);
  if (permission.kind === "asleep") return ctx.db.patch(runId, { nextDueAt: permission.until });
  // Messages bear the officer's name: without one they wait until the loan has somebody new.
  if (planned.type !== "dial" && !(await officerOf(ctx, loan))) return ctx.db.patch(runId, { nextDueAt: now + HOUR });
  const begun = await stepRunOf(ctx, runId, planned.stepId);
  const isAnswered = written?.stepId === planned.stepId;
  if (begun && !isAnswered && now - begun.startedAt < LONGEST_THINKING) return;

  const stepRun = begun ?? (await beginStep(ctx, runId, planned));
  const age = now - stepRun._creationTime;
  const outcome = await attempt(
    () => execute(ctx, { run, loan, step: planned.step, stepRun }, isAnswered ? written : undefined),
    age < LONGEST_ABSENCE,
  );
  if (outcome === "writing") return ctx.db.patch(stepRun._id, { startedAt: now });
  if (outcome === "unwritten") {
    const pause = Math.min(Math.max(age, FIRST_PAUSE), LONGEST_PAUSE);
    return ctx.db.patch(runId, { nextDueAt: now + pause });
  }
  await ctx.db.patch(stepRun._id, outcome);
  await planNext(ctx, run, now);
}

/** A member has talked to the borrower: a call that is due, and only waits for the morning, counts as made. */
export async function settleSleepingCall(ctx: MutationCtx, run: Run, talkedAt: number): Promise<void> {
  const planned = run.plannedSteps[run.nextIndex];
  if (planned?.type !== "dial") return;
  const last = (await stepRunsOf(ctx, run._id)).at(-1);
  // Waits stand still while a run is paused.
  const until = Math.min(talkedAt, run.pausedAt ?? talkedAt);
  if ((last?.startedAt ?? run.startedAt) + waitOf(planned) > until) return;
  const { _id } = await beginStep(ctx, run._id, planned);
  await ctx.db.patch(_id, { kind: "success", acceptedAt: talkedAt, completedAt: Date.now() });
  await planNext(ctx, run, Date.now());
}

/** The loan's officer, in whose name texts and letters leave. */
export async function officerOf(ctx: QueryCtx, { assignedLoanOfficerId: id }: Doc<"newLoans">) {
  const officer = id && (await ctx.db.get(id));
  return officer && worksHere(officer) ? officer : undefined;
}

async function beginStep(ctx: MutationCtx, runId: Id<"sequenceRuns">, planned: Planned): Promise<StepRun> {
  const plan = without(planned, "step");
  const begun = { runId, ...plan, kind: "running" as const, startedAt: Date.now() };
  const id = await ctx.db.insert("outboundSequenceStepRuns", begun);
  return (await ctx.db.get(id))!;
}

type Outcome = Partial<Pick<StepRun, "kind" | "error" | "completedAt" | "messageId" | "letterId" | "contactId">>;

/** A step that can't be sent says why, and the run goes on. */
async function attempt<Result>(task: () => Promise<Result>, mayWait: boolean): Promise<Result | Outcome | "unwritten"> {
  try {
    return await task();
  } catch (failure) {
    if (mayWait && failure instanceof UnwrittenPassage) return "unwritten";
    const isSentence = failure instanceof RuleError || failure instanceof ConvexError;
    if (!isSentence) throw failure;
    const error = failure instanceof ConvexError ? String(failure.data) : failure.message;
    return { kind: "failed", error, completedAt: Date.now() };
  }
}

async function leaveOut(ctx: MutationCtx, run: Run, planned: Planned, error: string): Promise<void> {
  const begun = await stepRunOf(ctx, run._id, planned.stepId);
  const { _id } = begun ?? (await beginStep(ctx, run._id, planned));
  await ctx.db.patch(_id, { kind: "failed", error, completedAt: Date.now() });
  await planNext(ctx, run, Date.now());
}

/** Leaves out a due step that fails by a fault of the program, so that the run goes on. */
export async function skipStep(ctx: MutationCtx, runId: Id<"sequenceRuns">): Promise<void> {
  const run = await ctx.db.get(runId);
  const planned = run?.plannedSteps[run.nextIndex];
  // A timer may have carried it out meanwhile.
  if (run?.status !== "running" || run.paused || !planned || (run.nextDueAt ?? Infinity) > Date.now()) return;
  await leaveOut(ctx, run, planned, "Something went wrong.");
}

/** Lateness that comes from asking once a minute, and from work that takes its time. */
const USUAL_LATENESS = 2 * 60_000;

/** After a long break the waits count from now: nobody gets at once what was meant for several days. */
async function planNext(ctx: MutationCtx, run: Run, now: number): Promise<void> {
  const nextIndex = run.nextIndex + 1;
  const next = run.plannedSteps[nextIndex];
  const dueAt = run.nextDueAt ?? now;
  const wait = next ? waitOf(next) : 0;
  const isLate = now - dueAt > Math.min(USUAL_LATENESS, wait / 2);
  const nextDueAt = next && (isLate ? now : dueAt) + wait;
  await ctx.db.patch(run._id, { nextIndex, nextDueAt });
  await closeRun(ctx, run._id);
  await wakeSoon(ctx, run._id, nextDueAt);
}

interface Occasion {
  run: Run;
  loan: Doc<"newLoans">;
  step: OutboundSequenceStep;
  stepRun: StepRun;
}

async function execute(
  ctx: MutationCtx,
  { run, loan, step, stepRun }: Occasion,
  written: Written | undefined,
): Promise<Outcome | "writing"> {
  const primary = (await primaryBorrowerOf(ctx, loan._id)) ?? fail("The loan has no borrower.");
  if (step.type === "dial") {
    if (!parseAnyPhone(primary.mobilePhone)) fail("The borrower has no phone number.");
    await addDial(ctx, loan, {
      runId: run._id,
      stepRunId: stepRun._id,
      dueAt: Date.now(),
      displayName: primary.fullName,
      voicemailInstruction: step.voicemailInstruction,
    });
    return {};
  }
  if (step.type === "email") refuseOpenTags(step.subject);
  const officer = (await officerOf(ctx, loan))!;
  const to = step.type === "sms" ? primary.mobilePhone : primary.email;
  const { facts: told, withheld } = await loanFacts(ctx, loan, officer, to);
  const message = parseMessage(step.body);
  const isForOfficer = tagsIn(message).some((id) => Object.hasOwn(withheld, id));
  const facts = isForOfficer ? { ...told, ...withheld } : told;
  const { content, generations } = findGenerations(message, {
    channel: step.type,
    loan: facts,
    ...(step.type === "email" && { subject: step.subject }),
  });
  if (generations.length > 0 && !written) {
    await askWriter(ctx, run, stepRun, generations);
    return "writing";
  }
  const wordsWith = (texts: Record<string, string>) => {
    const allowEmpty = step.legacyAllowEmptyFields;
    const filled = fillMessage(content, { loan: facts, texts: new Map(Object.entries(texts)), allowEmpty });
    return { body: messageText(filled, step.type), html: messageHtml(filled) };
  };
  const { texts = {}, drafts = {} } = written ?? {};
  const leaveToOfficer = async (text: string, note: string): Promise<Outcome> => {
    const subject = step.type === "email" ? step.subject : undefined;
    await addDraftTask(ctx, run, primary, { medium: step.type, subject, text, note, stepRunId: stepRun._id });
    return { error: "The draft is in Tasks." };
  };
  let words: ReturnType<typeof wordsWith>;
  try {
    words = wordsWith(texts);
  } catch (error) {
    if (!(error instanceof UnwrittenPassage) || Object.keys(drafts).length === 0) throw error;
    return leaveToOfficer(wordsWith({ ...texts, ...drafts }).body, UNREAD);
  }
  const way = formatPhone(to);
  if (isForOfficer) return leaveToOfficer(words.body, `${way} came with a lead and gets only what that said.`);
  // A passage that no text message has room for counts as not written: its fallback stands there.
  const isTooLong = step.type === "sms" && withStopOffer(words.body).length > LONGEST.smsText;
  return send(ctx, { run, loan, stepRun }, { step, officer, primary, ...(isTooLong ? wordsWith({}) : words) });
}

const askWriter = (ctx: MutationCtx, run: Run, { stepId }: StepRun, generations: Generation[]) =>
  ctx.scheduler.runAfter(0, internal.sequenceSteps.write, {
    runId: run._id,
    stepId,
    orgId: run.orgId,
    generations,
  });

interface Words {
  step: Extract<OutboundSequenceStep, { type: Channel }>;
  officer: Doc<"organizationMemberships">;
  primary: Doc<"loanPeople">;
  body: string;
  html: string | undefined;
}

/**
 * A borrower who got a text of this run at this number was told how to opt out. The number may have been corrected
 * since.
 */
async function hasTextedAt(ctx: MutationCtx, runId: Id<"sequenceRuns">, phone: string): Promise<boolean> {
  for (const { messageId } of await stepRunsOf(ctx, runId)) {
    const message = messageId && (await ctx.db.get(messageId));
    const isLost = message?.submissionState === "failed" || message?.deliveryStatus === "undelivered";
    const conversation = message && !isLost && (await ctx.db.get(message.conversationId));
    if (conversation && conversation.recipientKey === phone) return true;
  }
  return false;
}

async function send(
  ctx: MutationCtx,
  { run, loan, stepRun }: Omit<Occasion, "step">,
  { step, officer: owner, primary, body, html }: Words,
): Promise<Outcome> {
  const common = { owner, loanId: loan._id, messageId: sentId(run._id, stepRun.stepId) };
  const actor = { kind: "system" as const, label: run.sequenceName };
  const { contactId } = primary;
  if (step.type === "sms") {
    if (!primary.mobilePhone) fail("The borrower has no phone number.");
    const text = (await hasTextedAt(ctx, run._id, primary.mobilePhone)) ? body : withStopOffer(body);
    if (text.length > LONGEST.smsText) fail(`The message is longer than ${LONGEST.smsText} characters.`);
    const { _id: messageId } = await sendText(ctx, { ...common, to: primary.mobilePhone, body: text, actor });
    return { messageId, contactId };
  }
  const contact = (await ctx.db.get(contactId))!;
  const { subject } = step;
  const ending = letterEnding((await ctx.db.get(run.orgId))!);
  const letter = { text: body + ending.text, html: html && html + ending.html };
  const letterId = await sendLetter(ctx, { ...common, ...letter, contact, subject, actor, isBulk: true });
  return { letterId, contactId };
}
