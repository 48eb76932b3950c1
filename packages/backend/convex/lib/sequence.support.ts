import { STOP_OFFER } from "@velto/sequences/endings";
import type { OutboundSequenceStep } from "@velto/sequences/outbound-sequences";
import { afterEach, beforeEach, vi } from "vitest";
import { api, internal } from "../_generated/api";
import { receiveMail } from "./messages/receiveMail";
import { addOrganization, letAgentAnswer, startBackend } from "./fixture.support";
import { insertPerson } from "./loan/loanPeople";

// A borrower whom a sequence writes to.

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;
export const NOW = Date.parse("2026-01-05T15:00:00Z");
export const ADA = "+18045550101";
export const NORA = "+16145550101";

/** Ten in the morning, where the borrowers live. */
export function fakeTime(): void {
  beforeEach(() => vi.useFakeTimers({ now: NOW }));
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    vi.unstubAllGlobals();
  });
}

type Wait = OutboundSequenceStep["wait"];
type Fields = { executionWindow?: OutboundSequenceStep["executionWindow"]; prompt?: string; fallback?: string };

export const after = (amount: number, unit: Wait["unit"]): Wait => ({ amount, unit });

/** Played borrowers answer texts, unless these speak of silence. */
export function text(
  words: string,
  wait: Wait,
  { prompt, fallback = "", ...fields }: Fields = {},
): OutboundSequenceStep {
  const passage = { type: "generation", attrs: { id: "g", prompt: paragraph(prompt ?? ""), fallback } };
  const body = JSON.stringify(paragraph(words, ...(prompt ? [passage] : [])));
  return { id: words, type: "sms", wait, body, ...fields };
}
export const paragraph = (words: string, ...others: object[]) => ({
  type: "doc",
  content: [{ type: "paragraph", content: [...(words ? [{ type: "text", text: words }] : []), ...others] }],
});
export const call = (id: string, wait: Wait): OutboundSequenceStep => ({ id, type: "dial", wait });
export const letter = (subject: string, wait: Wait): OutboundSequenceStep => ({
  id: subject,
  type: "email",
  wait,
  subject,
  body: JSON.stringify(paragraph("Silence is golden.")),
});

/** A text without what every sequence begins with. */
export const ownText = (body: string) => body.replace(`\n${STOP_OFFER}`, "");

export async function open(steps: OutboundSequenceStep[]) {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const { orgId, members } = company;
  const { _id: loanId } = await company.addLoan({ officer: "Nora" });
  const nora = company.as("Nora");
  const sequenceId = await nora.mutation(api.outboundSequences.create, { name: " Nudge " });
  for (const step of steps)
    await nora.mutation(api.outboundSequences.change, { sequenceId, change: { type: "addStep", step } });
  await backend.run((ctx) =>
    ctx.db.insert("telephonyNumbers", {
      orgId,
      number: NORA,
      assignment: { type: "personal", membershipId: members.Nora! },
      enabled: true,
      smsReady: true,
      voiceReady: true,
      numberType: "local",
    }),
  );
  const settle = () => backend.finishAllScheduledFunctions(() => vi.runAllTimers());
  const poll = async () => {
    await backend.action(internal.sequenceSteps.carryOutDue, {});
    await settle();
  };
  const enroll = async (requestId = "r") => {
    const { runId } = await nora.mutation(api.outboundSequences.enroll, { loanId, requestId, sequenceId });
    return runId;
  };
  /** Polls from now on for so long, as the program does while it is on. */
  const pass = async (time: number, pace: number) => {
    for (const end = Date.now() + time; Date.now() < end;) {
      vi.setSystemTime(Date.now() + pace);
      await poll();
    }
  };
  /** What was sent, by the time since the beginning in this unit. */
  const sent = (unit: number) =>
    backend.run(async (ctx) => {
      const texts = await ctx.db.query("smsMessages").collect();
      const letters = await ctx.db.query("emailMessages").collect();
      const dials = await ctx.db.query("pendingDials").collect();
      const all = [
        ...texts.map(({ body = "", createdAt }) => ({ what: ownText(body), at: createdAt })),
        ...letters.map(({ timestamp }) => ({ what: "letter", at: Date.parse(timestamp) })),
        ...dials.map(({ dueAt }) => ({ what: "call", at: dueAt })),
      ];
      return all.toSorted((a, b) => a.at - b.at).map(({ what, at }) => [Math.floor((at - NOW) / unit), what]);
    });
  const run = async (runId: string) => (await nora.query(api.outboundSequences.getRun, { runId }))!;
  return { backend, company, nora, loanId, sequenceId, settle, poll, enroll, pass, sent, run };
}

export type Place = Awaited<ReturnType<typeof open>>;

/** A borrower has got the first of two texts, and the agent may answer for the officer. */
export async function openTalk() {
  const place = await open([text("silence 1", after(0, "minutes")), text("silence 2", after(1, "days"))]);
  await letAgentAnswer(place.backend, place.company.orgId);
  const runId = await place.enroll();
  await place.settle();
  return { ...place, runId };
}

/** The model has read what was said last, and finds nothing in it that the agent couldn't answer. */
export async function findHarmless(backend: Place["backend"]) {
  const { _id: replyId, words } = (await backend.run((ctx) => ctx.db.query("unreadReplies").first()))!;
  const meaning = { refuses: [], wants: [], writer: "unclear" as const, answeredBy: "assistant" as const };
  await backend.mutation(internal.replies.storeResult, { replyId, count: words.length, meaning });
}

export const writes = (body: string) => (place: Place) =>
  place.backend.mutation(internal.smsDelivery.receiveSms, { from: ADA, to: NORA, body, externalId: body });
export const mails = (message: string) => (place: Place) =>
  place.backend.run(async (ctx) => {
    const owner = (await ctx.db.get(place.company.members.Nora!))!;
    await receiveMail(ctx, { owner, to: "", from: "Ada@example.com", subject: "Re: Rates", message });
  });

export async function addLeo({ backend, loanId }: Place, ways: { mobilePhone?: string; email?: string }) {
  await backend.run(async (ctx) => {
    const borrower = { borrowerPairId: "1", isPrimary: false };
    await insertPerson(ctx, (await ctx.db.get(loanId))!, { firstName: "Leo", ...ways, borrower }, 1);
  });
}
