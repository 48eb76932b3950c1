/*
 * Fills the demo officer's inbox with text conversations, a draft, a message template and mail
 * threads, and can add one very long conversation. Scripted talks are played through the same
 * helpers that create conversations and messages, then marked read, and only then changed into
 * special cases such as failed, archived or refused. Dates are reckoned back from the demo's
 * present moment. Photos have to be stored by an action beforehand, because the mutations here
 * only refer to files already in storage. Without the officer or her phone number nothing is
 * added.
 */
import type { Doc, Id } from "../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../_generated/server";
import { addRefusals } from "../lib/engagement/refusals";
import { withoutTriggers } from "../lib/batch";
import { recordActivity } from "../lib/loan/activity";
import { peopleOf, personWith } from "../lib/loan/loanPeople";
import { type Conversation, isRecipient, participantsOf } from "../lib/messages/conversationRows";
import { addMessage, createConversation, itemOf, mergeRead } from "../lib/messages/conversations";
import { insertThread, listThread } from "../lib/messages/threads";
import { numberOf } from "../lib/calls/numberPools";
import { samplePhoto } from "../partners/samplePhoto";
import { DAY } from "./facts";
import { loanWithKey, noteTalk } from "./loans";
import type { Demo, Member } from "./people";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

type Line = readonly [speaker: "officer" | "borrower", text: string];

/**
 * The talks below cut this list after its first, second or fifth line, so a line put in between
 * changes where they end and who has the last word.
 */
const BEGINNING: readonly Line[] = [
  ["officer", "Hi, this is Nora from Tallowbridge. Thanks for reaching out about your home loan!"],
  ["borrower", "Hi Nora, thanks for getting back so quickly."],
  ["officer", "Do you have ten minutes this week to go over the numbers?"],
  ["borrower", "Thursday after five would be perfect."],
  ["officer", "Thursday at 5:15 it is. I'll call you on this number."],
  ["borrower", "Great, talk to you then."],
];

/**
 * Borrower and officer take turns, starting with the borrower, and the number of lines is even.
 * The long conversation relies on both when it repeats these lines.
 */
const LATER: readonly Line[] = [
  ["borrower", "One more thing: do you need the pay stub from my old job too?"],
  ["officer", "Only if you left it within the last 30 days."],
  ["borrower", "It was in January, so no."],
  ["officer", "Then we're good. The two from your new employer are enough."],
  ["borrower", "Uploaded both just now."],
  ["officer", "Got them, thank you. They go to underwriting today."],
];

interface DemoTalk {
  loanKey: string;
  /**
   * May be empty: the conversation then exists without any message.
   */
  lines: readonly Line[];
  /** How long ago the last message was written. */
  ago: number;
  /**
   * How many of the latest messages stay unread; none if left out.
   */
  unread?: number;
  /**
   * Runs last, after the messages are written and marked read, so what it changes stays.
   */
  finish?: (ctx: MutationCtx, conversation: Conversation, item: Id<"inboxItems">) => Promise<unknown>;
}

/**
 * The flag is kept twice, on the conversation and on the officer's inbox item, and both are set
 * together.
 */
const archive = async (ctx: MutationCtx, conversation: Conversation, item: Id<"inboxItems">) => {
  await ctx.db.patch(conversation._id, { archived: true });
  await ctx.db.patch(item, { archived: true });
};

/** Makes the officer's own message the last one. */
const endAs =
  (fields: Partial<Doc<"smsMessages">>) =>
  async (ctx: MutationCtx, { _id }: Conversation) => {
    // Read backwards along the index, the first row is the newest message. It gets the given
    // fields, such as a failed submission; a conversation without messages is left as it is.
    const last = await ctx.db
      .query("smsMessages")
      .withIndex("by_conversationId_index", (q) => q.eq("conversationId", _id))
      .order("desc")
      .first();
    if (last) await ctx.db.patch(last._id, fields);
  };

const TALKS: readonly DemoTalk[] = [
  { loanKey: "LAK-027", lines: [...BEGINNING, ...LATER], ago: 3 * HOUR },
  { loanKey: "LAK-035", lines: BEGINNING.slice(0, 5), ago: 7 * HOUR },
  { loanKey: "LAK-012", lines: [...BEGINNING, ...LATER.slice(0, 4)], ago: DAY + 2 * HOUR },
  { loanKey: "LAK-031", lines: BEGINNING, ago: 2 * DAY },
  {
    loanKey: "LAK-018",
    ago: 25 * MINUTE,
    unread: 1,
    lines: [...BEGINNING, ["borrower", "Hi Nora, the seller accepted our offer! What happens next?"]],
  },
  { loanKey: "LAK-001", lines: BEGINNING.slice(0, 2), ago: 5 * HOUR },
  {
    loanKey: "LAK-022",
    lines: [...BEGINNING, LATER[1]!],
    ago: 9 * HOUR,
    finish: endAs({ submissionState: "failed", submitError: "The telephone company refused the message." }),
  },
  {
    loanKey: "LAK-009",
    lines: BEGINNING,
    ago: 30 * HOUR,
    // This has to come after the talk was marked read, which sets markedUnread to false.
    finish: (ctx, _conversation, item) => ctx.db.patch(item, { markedUnread: true, isUnread: true }),
  },
  {
    loanKey: "LAK-005",
    lines: [],
    ago: 4 * DAY,
    // talkWith creates each conversation as active, so one that is still being set up, or whose
    // setup failed, is put back to that state afterwards.
    finish: (ctx, { _id }) =>
      ctx.db.patch(_id, { state: "initializing", setupError: "This number can't receive text messages." }),
  },
  {
    loanKey: "LAK-013",
    lines: BEGINNING.slice(0, 1),
    ago: 5 * DAY,
    finish: endAs({ submissionState: "accepted", deliveryStatus: "undelivered" }),
  },
  {
    loanKey: "LAK-019",
    lines: [],
    ago: 6 * DAY,
    finish: (ctx, { _id }) => ctx.db.patch(_id, { state: "initializing" }),
  },
  {
    loanKey: "LAK-024",
    lines: [...BEGINNING.slice(0, 1), ["borrower", "STOP"]],
    ago: 8 * DAY,
    // The STOP message alone is only text. The refusal is recorded separately for each recipient's
    // phone number, covering the two kinds of messages listed here.
    finish: async (ctx, { _id }) => {
      const { orgId } = (await ctx.db.get(_id))!;
      const what = ["automatic", "texts"] as const;
      for (const { phoneNumber: way } of (await participantsOf(ctx, _id)).filter(isRecipient))
        await addRefusals(ctx, { orgId, ways: [way], what, words: "STOP", isBlocked: true });
    },
  },
  { loanKey: "LAK-003", lines: BEGINNING, ago: 20 * DAY, finish: archive },
  { loanKey: "LAK-017", lines: [...BEGINNING, ...LATER], ago: 26 * DAY, finish: archive },
];

interface Scene {
  owner: Member;
  number: string;
  now: number;
}

/**
 * Plays one scripted talk and returns its conversation. Without a loan, or if no person on the
 * loan has this number, the messages are still written but leave no trace in the loan's activity.
 */
export async function talkWith(
  ctx: MutationCtx,
  { owner, number, now }: Scene,
  recipient: string,
  { lines, ago, unread = 0, finish }: Omit<DemoTalk, "loanKey">,
  loanId?: Id<"newLoans">,
): Promise<Conversation> {
  // Messages are 11 minutes apart and the last one falls exactly at now minus ago. Five lines that
  // ended 7 hours ago begin 7 hours 55 minutes back; the first message comes at 7:44 and the fifth
  // at 7:00 before now.
  const begin = now - ago - lines.length * 11 * MINUTE;
  const start = { owner, number, recipients: [recipient], loanId, state: "active" as const, at: begin };
  let conversation = await createConversation(ctx, start);
  // Relies on the order of the participants: the owner first, then the single recipient.
  const [officer, borrower] = await participantsOf(ctx, conversation._id);
  const person = loanId && (await personWith(ctx, loanId, recipient));
  for (const [index, [speaker, body]] of lines.entries()) {
    const participantId = (speaker === "officer" ? officer : borrower)!._id;
    const at = begin + (index + 1) * 11 * MINUTE;
    const message = { participantId, body, attachments: [], deliveryStatus: "read" as const };
    const { _id: messageId } = await addMessage(ctx, conversation, message, at);
    // Read afresh after each message, because readTo takes nextIndex from this row. The copy from
    // before the loop would not know of the messages added since.
    conversation = (await ctx.db.get(conversation._id))!;
    if (!loanId || !person) continue;
    const isOwn = speaker === "officer";
    await recordActivity(ctx, {
      loan: { _id: loanId, orgId: owner.orgId },
      actor: isOwn ? { kind: "member", membershipId: owner._id } : { kind: "person", personId: person._id },
      actionText: isOwn ? `texted ${person.fullName}` : "sent a text",
      event: { kind: "messaged" },
      entities: [{ kind: "sms", messageId }],
      happenedAt: at,
    });
    await noteTalk(ctx, loanId, at);
  }
  // The read state comes before finish, which may mark the item unread again.
  await readTo(ctx, owner, conversation, unread);
  const item = (await itemOf(ctx, owner._id, conversation._id))!;
  await finish?.(ctx, conversation, item._id);
  return conversation;
}

/**
 * Marks everything as read but the last few messages. Indexes start at 0, so with 7 messages and 1
 * unread the item is read through index 5, and index 6 stays unread. An empty conversation gives
 * -1, which lies before the first message.
 */
export async function readTo(ctx: MutationCtx, owner: Member, { _id, nextIndex = 0 }: Conversation, unread: number) {
  const item = await itemOf(ctx, owner._id, _id);
  if (item) await mergeRead(ctx, item, { markedUnread: false, throughIndex: nextIndex - 1 - unread, updatedAt: 1 });
}

export interface DemoPhoto {
  storageId: Id<"_storage">;
  size: number;
}

/**
 * Returns a function of the action's context, so the count can be fixed before there is a context.
 * The result is what addDemoInbox takes as its photos.
 */
export const storePhotos =
  (count: number) =>
  ({ storage }: ActionCtx): Promise<DemoPhoto[]> =>
    Promise.all(
      Array.from({ length: count }, async () => {
        const photo = samplePhoto();
        return { storageId: await storage.store(photo), size: photo.size };
      }),
    );

/**
 * Registers a stored photo as a file in use and returns the attachment for it. The new key is on
 * the file's row and in the attachment, which is how the two find each other. Each call makes a
 * row of its own, even for the same stored photo.
 */
export async function photoOf(ctx: MutationCtx, { _id: membershipId, orgId }: Member, { storageId, size }: DemoPhoto) {
  const key = crypto.randomUUID();
  const [contentType, filename] = ["image/png", "letter.png"];
  const file = { key, orgId, membershipId, storageId, contentType, size, fileName: filename };
  await ctx.db.insert("files", { ...file, purpose: "smsMedia", state: "used" });
  return { contentType, filename, size, externalId: key, storageId: key };
}

export async function addDemoInbox(
  ctx: MutationCtx,
  { orgId, members, now }: Demo,
  photos: DemoPhoto[],
): Promise<void> {
  const owner = members.get("nora");
  const number = owner && (await numberOf(ctx, owner._id));
  if (!owner || !number) return;
  const scene = { owner, number: number.number, now };
  for (const { loanKey, ...talk } of TALKS) {
    const loan = await loanWithKey(ctx, orgId, loanKey);
    // The first person on the loan with a mobile number is the one who texts. A loan where nobody
    // has one is passed over.
    const person = loan && (await peopleOf(ctx, loan._id)).find(({ mobilePhone }) => mobilePhone);
    if (!loan || !person) continue;
    const conversation = await talkWith(ctx, scene, person.mobilePhone!, talk, loan._id);
    // Only this loan gets a draft. It dates from 4 hours ago, an hour after the borrower's last
    // message, and needs at least one stored photo.
    if (loanKey !== "LAK-001") continue;
    await ctx.db.insert("smsDrafts", {
      conversationId: conversation._id,
      membershipId: owner._id,
      updatedAt: now - 4 * HOUR,
      body: "Here is what the letter has to look like:",
      attachments: [await photoOf(ctx, owner, photos[0]!)],
    });
  }
  // A number that belongs to no loan, so the talk is created without one.
  const stranger = [["borrower", "Hi, is this the number for home loans? A friend gave it to me."]] as const;
  await talkWith(ctx, scene, "+16145550177", { lines: stranger, ago: 50 * MINUTE, unread: 1 });
  await ctx.db.insert("messageTemplates", { orgId, membershipId: owner._id, name: "New Template" });
  await addMails(ctx, scene);
}

const SUBJECTS = [
  "Question about the closing date",
  "Signed disclosures",
  "Homeowner's insurance quote",
  "Updated bank statement",
  "Gift letter from my parents",
  "Appraisal appointment",
  "",
  "Rate lock",
];

const QUESTIONS = [
  "Hi Nora,\n\ncould you have a look at this when you find a minute?\n\nThank you!",
  "Hello Nora,\n\neverything you asked for is attached in the portal now. Please tell me if something is missing.\n\nBest regards",
  "Hi Nora,\n\nmy agent asked whether we can move this to next week. Would that be a problem?",
];

/**
 * Subjects repeat after 8 threads and questions after 3, so a pair of both would only come back
 * after 24. Up to 23 threads, no two share subject and text.
 */
const THREADS = 23;

async function addMails(ctx: MutationCtx, { owner, now }: Scene): Promise<void> {
  const { _id: membershipId, orgId } = owner;
  const user = await ctx.db.get(owner.userId);
  const own = { name: owner.fullName, address: user?.email ?? "" };
  // Collected before the new threads are inserted below, so only those that were there already get
  // a longer history.
  const older = await ctx.db
    .query("emailThreads")
    .withIndex("by_orgId_contactId_topic", (q) => q.eq("orgId", orgId))
    .collect();
  for (const thread of older) {
    // The index sorts by time, so this is the thread's earliest message; the added ones are placed
    // before it. A thread without messages gets none, but is still listed.
    const [first] = await ctx.db
      .query("emailMessages")
      .withIndex("by_threadId_timestamp", (q) => q.eq("threadId", thread._id))
      .take(1);
    // Adds 21 messages, 9 hours apart, the oldest almost 8 days before the first one. Odd steps
    // are inbound and even ones outbound, which takes the sender of the first message to be the
    // office: for inbound mail, sender and recipient are swapped.
    for (let index = 1; first && index <= 21; index += 1) {
      const timestamp = new Date(Date.parse(first.timestamp) - index * 9 * HOUR).toISOString();
      const isOwn = index % 2 === 0;
      const [from, to] = isOwn ? [first.from, first.to] : [first.to[0]!, [first.from]];
      const message = isOwn ? "Thank you, that is all I need for now.\n\nNora" : QUESTIONS[index % QUESTIONS.length]!;
      const direction = isOwn ? "outbound" : "inbound";
      await ctx.db.insert("emailMessages", { threadId: thread._id, direction, from, to, timestamp, message });
    }
    await listThread(ctx, thread, owner, null, { readThrough: thread.timestamp });
  }
  const loans = await ctx.db
    .query("newLoans")
    .withIndex("by_assignedLoanOfficerId_updatedAt", (q) => q.eq("assignedLoanOfficerId", membershipId))
    .take(THREADS);
  for (let index = 0; index < THREADS; index += 1) {
    const loan = loans[index];
    const [person] = loan ? await peopleOf(ctx, loan._id) : [];
    // Threads 4 and 15 come from an outside address even if there is a loan for them. So do those
    // past the last loan or whose loan has no people. Only threads with a contact are tied to a
    // loan.
    const hasContact = index % 11 !== 4 && person !== undefined;
    const writer = hasContact
      ? { name: person.fullName, address: person.email ?? "" }
      : { name: "", address: `desk${index}@titleoffice.example` };
    // Goes from about 9 hours back for the first thread to almost 27 days for the last, so a
    // higher index means an older thread.
    const timestamp = new Date(now - (index + 0.3) * 1.2 * DAY).toISOString();
    const mail = {
      direction: "inbound" as const,
      from: writer,
      to: [own],
      message: QUESTIONS[index % QUESTIONS.length]!,
    };
    const threadId = await insertThread(ctx, {
      orgId,
      subject: SUBJECTS[index % SUBJECTS.length]!,
      timestamp,
      latestMessage: mail,
      ...(hasContact && { contactId: person.contactId, loanId: loan!._id }),
    });
    await ctx.db.insert("emailMessages", { threadId, timestamp, ...mail });
    // The three newest threads stay unread and the two oldest, 21 and 22, are archived.
    await listThread(ctx, (await ctx.db.get(threadId))!, owner, null, {
      readThrough: index < 3 ? undefined : timestamp,
      archived: index > THREADS - 3,
    });
  }
}

/**
 * At 5 hours apart, 5000 messages reach back 25,000 hours, or nearly three years.
 */
const LONG_TALK = 5000;

/** A conversation with daily messages over years. */
export async function addLongConversation(ctx: MutationCtx, { members, now }: Demo): Promise<void> {
  const owner = members.get("nora");
  const number = owner && (await numberOf(ctx, owner._id))?.number;
  if (!number) return;
  const begin = now - LONG_TALK * 5 * HOUR;
  const conversation = await createConversation(ctx, {
    owner,
    number,
    recipients: ["+16145550178"],
    state: "active",
    at: begin,
  });
  const [officer, borrower] = await participantsOf(ctx, conversation._id);
  // Lists show the latest message only, which comes after these.
  const { db } = withoutTriggers(ctx);
  // Writes indexes 0 to 4998 directly and leaves the last one to addMessage. Even indexes are the
  // borrower's and odd ones the officer's, which fits the turns in LATER as long as its length is
  // even.
  for (let index = 0; index < LONG_TALK - 1; index++) {
    const at = begin + index * 5 * HOUR;
    const [, body] = LATER[index % LATER.length]!;
    await db.insert("smsMessages", {
      conversationId: conversation._id,
      participantId: (index % 2 ? officer : borrower)!._id,
      index,
      body,
      attachments: [],
      deliveryStatus: "read",
      createdAt: at,
      updatedAt: at,
    });
  }
  const latest = { participantId: officer!._id, body: "Talk to you tomorrow.", attachments: [] };
  // The direct inserts did not go through addMessage, so the conversation held here still has its
  // first nextIndex. It is handed over with 4999, the index after the last inserted row. For
  // readTo it is then 5000, which marks index 4999 and all before it as read.
  await addMessage(ctx, { ...conversation, nextIndex: LONG_TALK - 1 }, { ...latest, deliveryStatus: "read" }, now);
  await readTo(ctx, owner, { ...conversation, nextIndex: LONG_TALK }, 0);
}
