import { encodeAudioBufferAsWav, WAV_SAMPLE_RATE } from "@velto/ui/lib/audio/wav";
import type { Doc, Id } from "../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../_generated/server";
import { numberOf } from "../lib/calls/numberPools";
import { addDial } from "../lib/calls/waitingDials";
import { recordActivity } from "../lib/loan/activity";
import { peopleOf } from "../lib/loan/loanPeople";
import type { NewRow } from "../lib/rows";
import { DAY } from "./facts";
import { loanWithKey, noteTalk } from "./loans";
import type { Demo, Member } from "./people";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** How many past calls each member has. */
const CALLS = { nora: 46, caleb: 10, priya: 10 };
const RECORDED = 8;
/** Hours of a working day at which people call, the latest first. */
const HOURS = [16.1, 13.4, 10.7, 9.2];

interface Ending {
  direction: "inbound" | "outbound";
  terminalStatus: string;
  minutes: number;
}

const ENDINGS: readonly Ending[] = [
  { direction: "outbound", terminalStatus: "completed", minutes: 12 },
  { direction: "inbound", terminalStatus: "completed", minutes: 4 },
  { direction: "outbound", terminalStatus: "no_answer", minutes: 0 },
  { direction: "inbound", terminalStatus: "missed", minutes: 0 },
  { direction: "outbound", terminalStatus: "completed", minutes: 7 },
  { direction: "outbound", terminalStatus: "busy", minutes: 0 },
  { direction: "inbound", terminalStatus: "completed", minutes: 23 },
  { direction: "outbound", terminalStatus: "voicemail", minutes: 1 },
];

const SYSTEM_NUMBERS = ["+16145550100", "+16145550140"];
const VOICEMAILS = ["Rate Update", "Missing Documents", "Checking In"];

/** Something like speech: syllables that rise and fall. */
export function spokenWav(seconds: number, pitch: number): Blob {
  const samples = Float32Array.from({ length: seconds * WAV_SAMPLE_RATE }, (_, index) => {
    const time = index / WAV_SAMPLE_RATE;
    const syllable = Math.max(0, Math.sin(time * 2 * Math.PI * 3.4)) * (time % 2.6 < 1.9 ? 1 : 0);
    return 0.3 * syllable * Math.sin(2 * Math.PI * time * pitch);
  });
  const file = encodeAudioBufferAsWav({ getChannelData: () => samples, sampleRate: WAV_SAMPLE_RATE });
  return new Blob([file], { type: "audio/wav" });
}

interface Sounds {
  recordings: Id<"_storage">[];
  voicemails: Id<"_storage">[];
  greeting: Id<"_storage">;
}

export async function storeSounds({ storage }: ActionCtx): Promise<Sounds> {
  const store = (seconds: number, pitch: number) => storage.store(spokenWav(seconds, pitch));
  return {
    recordings: await Promise.all(Array.from({ length: RECORDED }, (_, index) => store(6 + index, 180 + index * 15))),
    voicemails: await Promise.all(VOICEMAILS.map((_, index) => store(4, 210 + index * 20))),
    greeting: await store(3, 200),
  };
}

export async function keepSound(
  ctx: MutationCtx,
  { _id: membershipId, orgId }: Member,
  purpose: "voicemail" | "recording",
  storageId: Id<"_storage">,
): Promise<string> {
  const key = crypto.randomUUID();
  await ctx.db.insert("files", {
    key,
    orgId,
    membershipId,
    purpose,
    storageId,
    contentType: "audio/wav",
    state: "used",
  });
  return key;
}

/** The members' past calls with recordings, and the leads that wait for a call. */
export async function addDemoCalls(ctx: MutationCtx, { orgId, members, now }: Demo, sounds: Sounds): Promise<void> {
  for (const number of SYSTEM_NUMBERS) {
    await ctx.db.insert("telephonyNumbers", {
      orgId,
      number,
      assignment: { type: "system" },
      enabled: true,
      smsReady: true,
      voiceReady: true,
      numberType: "local",
    });
  }
  const recordings = [...sounds.recordings];
  for (const [name, count] of Object.entries(CALLS)) {
    const member = members.get(name);
    if (member) await addCalls(ctx, member, count, now, name === "nora" ? recordings : []);
  }
  const nora = members.get("nora");
  if (nora) await addVoicemails(ctx, nora, sounds);
  await addDials(ctx, orgId, now);
}

async function addCalls(
  ctx: MutationCtx,
  member: Member,
  count: number,
  now: number,
  recordings: Id<"_storage">[],
): Promise<void> {
  const loans = await ctx.db
    .query("newLoans")
    .withIndex("by_orgId_updatedAt", (q) => q.eq("orgId", member.orgId))
    .filter((q) => q.eq(q.field("assignedLoanOfficerId"), member._id))
    .take(24);
  const own = await numberOf(ctx, member._id);
  if (loans.length === 0 || !own) return;
  const midnight = now - (now % DAY);
  // Oldest first: lists show the newest row on top.
  for (let index = count - 1; index >= 0; index -= 1) {
    const ending = ENDINGS[index % ENDINGS.length]!;
    const day = Math.floor(index / HOURS.length) + 1;
    const startedAt =
      index === 0 ? now - 50 * MINUTE : midnight - day * DAY + (HOURS[index % HOURS.length]! + 5) * HOUR;
    // New leads haven't been called yet, and nobody was called before their loan came in.
    const known = loans.filter((loan) => loan.lastContactedAt !== undefined && loan.receivedAt < startedAt);
    const loan = known[(index * 7) % known.length];
    const [person] = loan ? await peopleOf(ctx, loan._id) : [];
    if (!loan || !person?.mobilePhone) continue;
    const recording = ending.minutes > 2 ? recordings.shift() : undefined;
    const recordingKey = recording && (await keepSound(ctx, member, "recording", recording));
    await addCall(ctx, { member, loan, person, own: own.number, ending, startedAt, recordingKey });
  }
}

interface DemoCall {
  member: Member;
  loan: Doc<"newLoans">;
  person: Doc<"loanPeople">;
  own: string;
  ending: Ending;
  startedAt: number;
  recordingKey?: string;
}

async function addCall(ctx: MutationCtx, call: DemoCall): Promise<void> {
  const { member, loan, person, own, ending, startedAt, recordingKey } = call;
  const { direction, terminalStatus, minutes } = ending;
  const other = person.mobilePhone!;
  const isInbound = direction === "inbound";
  const connectedAt = minutes > 0 ? startedAt + 8000 : undefined;
  const row: NewRow<"phoneCalls"> = {
    orgId: member.orgId,
    membershipId: member._id,
    direction,
    from: isInbound ? other : own,
    to: isInbound ? own : other,
    externalNumber: other,
    displayName: person.fullName,
    status: "completed",
    terminalStatus,
    startedAt,
    connectedAt,
    endedAt: startedAt + minutes * MINUTE + 20_000,
    loanId: loan._id,
    recordings: recordingKey ? [{ id: recordingKey, storageKey: recordingKey, status: "completed" }] : [],
  };
  const callId = await ctx.db.insert("phoneCalls", row);
  await recordActivity(ctx, {
    loan,
    actor: isInbound ? { kind: "person", personId: person._id } : { kind: "member", membershipId: member._id },
    actionText: `called ${isInbound ? member.fullName : person.fullName}`,
    event: { kind: "called" },
    entities: [{ kind: "call", callId }],
    happenedAt: startedAt,
  });
  if (!isInbound || connectedAt) await noteTalk(ctx, loan._id, startedAt);
}

async function addVoicemails(ctx: MutationCtx, nora: Member, { voicemails, greeting }: Sounds): Promise<void> {
  const address = (key: string) => `${process.env.CONVEX_SITE_URL}/files/${key}`;
  for (const [index, name] of VOICEMAILS.entries()) {
    const key = await keepSound(ctx, nora, "voicemail", voicemails[index]!);
    await ctx.db.insert("outboundVoicemails", {
      orgId: nora.orgId,
      membershipId: nora._id,
      name,
      publicUrl: address(key),
    });
  }
  if (nora.inboundVoicemailUrl) return ctx.storage.delete(greeting);
  const key = await keepSound(ctx, nora, "voicemail", greeting);
  await ctx.db.patch(nora._id, { inboundVoicemailUrl: address(key) });
}

/** The leads that wait in the dialer: one talks briefly, one is a machine, two stay on the line. */
const DIALS = ["LAK-028", "LAK-013", "LAK-029", "LAK-002"] as const;

async function addDials(ctx: MutationCtx, orgId: Id<"organizations">, now: number): Promise<void> {
  for (const [index, loanKey] of DIALS.entries()) {
    const loan = await loanWithKey(ctx, orgId, loanKey);
    if (!loan) continue;
    const dueAt = now - (DIALS.length - index) * HOUR;
    await addDial(ctx, loan, { dueAt });
  }
}
