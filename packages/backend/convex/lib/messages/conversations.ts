import { parseAnyPhone } from "@velto/utils/phone";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { contactAt, personFor } from "../calls/parties";
import { fail } from "../errors";
import { fileByKey, fileUrl } from "../files/files";
import { peopleOf } from "../loan/loanPeople";
import { findId, type NewRow } from "../rows";
import { searchTextFrom } from "../text";
import { listedMessages, messagesOf } from "./latest";
import { disabledReason, refusalOf, textNumber } from "./senders";

export type Conversation = Doc<"smsConversations">;
export type Participant = Doc<"smsParticipants">;
export type Item = Doc<"inboxItems">;
type CallerCtx<Ctx = QueryCtx> = Ctx & { caller: Caller };

const LATEST = 5;

/** Its list entry makes a conversation the member's own; for everybody else it doesn't exist. */
export async function findConversation(
  ctx: CallerCtx,
  id: string,
): Promise<{ conversation: Conversation; item: Item } | null> {
  const conversationId = findId(ctx, "smsConversations", id);
  const item = conversationId && (await itemOf(ctx, ctx.caller.membership._id, conversationId));
  const conversation = item && (await ctx.db.get(conversationId));
  return conversation ? { conversation, item } : null;
}

export const ownConversation = async (ctx: CallerCtx, id: string) =>
  (await findConversation(ctx, id)) ?? fail("This conversation no longer exists.");

export const itemOf = (
  ctx: QueryCtx,
  membershipId: Id<"organizationMemberships">,
  conversationId: Id<"smsConversations">,
): Promise<Item | null> =>
  ctx.db
    .query("inboxItems")
    .withIndex("by_membershipId_conversationId", (q) =>
      q.eq("membershipId", membershipId).eq("conversationId", conversationId),
    )
    .first();

export const itemsOf = (ctx: QueryCtx, conversationId: Id<"smsConversations">): Promise<Item[]> =>
  ctx.db
    .query("inboxItems")
    .withIndex("by_conversationId", (q) => q.eq("conversationId", conversationId))
    .collect();

export const participantsOf = (ctx: QueryCtx, conversationId: Id<"smsConversations">): Promise<Participant[]> =>
  ctx.db
    .query("smsParticipants")
    .withIndex("by_conversationId", (q) => q.eq("conversationId", conversationId))
    .collect();

export const isRecipient = ({ entity }: Participant) => entity.kind !== "membership";

export const draftOf = (ctx: QueryCtx, { membershipId, conversationId }: Item) =>
  ctx.db
    .query("smsDrafts")
    .withIndex("by_conversationId_membershipId", (q) =>
      q.eq("conversationId", conversationId!).eq("membershipId", membershipId),
    )
    .first();

type Media = Doc<"smsMessages">["attachments"][number];

export const withAddresses = (ctx: CallerCtx, attachments: readonly Media[]) =>
  Promise.all(
    attachments.map(async (media) => {
      const file = await fileByKey(ctx, media.storageId);
      return { ...media, url: file?.storageId ? fileUrl(ctx, media.storageId) : null };
    }),
  );

export const messageRecord = async (ctx: CallerCtx, message: Doc<"smsMessages">) => ({
  ...message,
  attachments: await withAddresses(ctx, message.attachments),
});

/** Why nothing can be written here now; null when it can. */
export async function refusal(
  ctx: CallerCtx,
  conversation: Conversation,
  recipients: Participant[],
): Promise<string | null> {
  if (conversation.setupError) return conversation.setupError;
  const missing = disabledReason(await textNumber(ctx, ctx.caller.membership._id));
  if (missing) return missing;
  if (conversation.state === "initializing") return "This conversation is still being set up.";
  if (conversation.state === "closed") return "This conversation is closed.";
  return refusalOf(ctx, conversation.orgId, recipients);
}

/** Everything that a screen needs of a conversation, with its latest messages. */
export async function conversationRecord(
  ctx: CallerCtx,
  conversation: Conversation,
  item: Item,
  reading = messagesOf(ctx, conversation._id).take(LATEST),
) {
  const [participants, latest, draft] = await Promise.all([
    participantsOf(ctx, conversation._id),
    reading,
    draftOf(ctx, item),
  ]);
  const sendDisabledReason = await refusal(ctx, conversation, participants.filter(isRecipient));
  const { isUnread, unreadCount, markedUnread, throughIndex = -1, readUpdatedAt = 0 } = item;
  return {
    conversation: { ...conversation, isUnread, unreadCount },
    participants,
    messages: await Promise.all(latest.toReversed().map((message) => messageRecord(ctx, message))),
    read: { throughIndex, markedUnread, updatedAt: readUpdatedAt },
    isUnread,
    unreadCount,
    canSend: sendDisabledReason === null,
    sendDisabledReason,
    draft: {
      body: draft?.body ?? "",
      attachments: await withAddresses(ctx, draft?.attachments ?? []),
      updatedAt: draft?.updatedAt ?? 0,
    },
  };
}

export const listedRecord = (ctx: CallerCtx, conversation: Conversation, item: Item) =>
  conversationRecord(ctx, conversation, item, listedMessages(ctx, conversation._id));

/** "+15035550152", "(503) 555-0152" and "503-555-0152": a search finds a number as people write it. */
function writtenNumber(phoneNumber: string | undefined): (string | undefined)[] {
  const formatted = parseAnyPhone(phoneNumber)?.formatted;
  return [phoneNumber, formatted, formatted?.replace(/^\((\d+)\) /, "$1-")];
}

/** A conversation is found by its people and by what was said last. */
export const searchTextOf = (participants: readonly Participant[], latest = "") =>
  searchTextFrom([
    ...participants
      .filter(isRecipient)
      .flatMap(({ name, email, phoneNumber }) => [name, email, ...writtenNumber(phoneNumber)]),
    latest,
  ]);

/** People are called in their conversations as in their loans, for as long as the number is theirs. */
export async function followContact(
  ctx: MutationCtx,
  contact: Doc<"contacts">,
  before: Doc<"contacts"> | null,
): Promise<void> {
  const { _id: contactId, phone, fullName: name = "", email = "" } = contact;
  const isTheirs = isOf(contactId);
  if (before?.phone && before.phone !== phone) await leaveNumber(ctx, contactId, before.phone);
  if (!phone || !name) return;
  for (const one of (await participantsAt(ctx, phone)).filter(isRecipient)) {
    // A row without a name only keeps the number's wish for no texts.
    const isUnknown = one.entity.kind === "phone" || (one.entity.kind === "contact" && !one.name);
    const isOther = isTheirs(one) ? one.name !== name || one.email !== email : await isAbout(ctx, one, contactId);
    if (isUnknown || isOther) await callByName(ctx, contact, one);
  }
}

const isOf =
  (contactId: Id<"contacts">) =>
  ({ entity }: Participant): boolean =>
    entity.kind === "contact" && entity.contactId === contactId;

/**
 * Somebody's number was corrected, on one of their loans at least. Unless it stands on another one, it belongs to a stranger
 * now, or to whoever has shared it with them.
 */
export async function leaveNumber(ctx: MutationCtx, contactId: Id<"contacts">, phone: string): Promise<void> {
  const theirs = (await participantsAt(ctx, phone)).filter(isOf(contactId));
  const contact = theirs.length > 0 ? await ctx.db.get(contactId) : null;
  const other = contact && (await contactAt(ctx, contact.orgId, phone));
  if (!contact || other?._id === contactId) return;
  for (const one of theirs) await (other?.fullName ? callByName(ctx, other, one) : callByNumber(ctx, contact, one));
}

/** Of those who share a number, a conversation names the one whose loan it is about. */
async function isAbout(ctx: QueryCtx, { conversationId }: Participant, contactId: Id<"contacts">): Promise<boolean> {
  const { loanId } = (await ctx.db.get(conversationId)) ?? {};
  return loanId !== undefined && (await ctx.db.get(loanId))?.primaryContactId === contactId;
}

/** Who has left a loan writes about something else from now on. What was said before stays in its log. */
export async function leaveLoan(
  ctx: MutationCtx,
  { orgId, loanId, contactId }: Pick<Doc<"loanPeople">, "orgId" | "loanId" | "contactId">,
): Promise<void> {
  const { phone } = (await ctx.db.get(contactId)) ?? {};
  for (const { conversationId, entity } of phone ? await participantsAt(ctx, phone) : []) {
    const conversation = await ctx.db.get(conversationId);
    const isTheirs = entity.kind === "contact" && entity.contactId === contactId;
    if (!isTheirs || conversation?.loanId !== loanId) continue;
    const known = (await participantsOf(ctx, conversationId)).map((one) => one.entity);
    const onLoan = (await peopleOf(ctx, loanId)).map((person) => person.contactId);
    const isAboutOthers = known.some((one) => one.kind === "contact" && onLoan.includes(one.contactId));
    if (!isAboutOthers) await ctx.db.patch(conversationId, { loanId: undefined });
  }
  const threads = await ctx.db
    .query("emailThreads")
    .withIndex("by_orgId_contactId_topic", (q) => q.eq("orgId", orgId).eq("contactId", contactId))
    .collect();
  for (const thread of threads) if (thread.loanId === loanId) await ctx.db.patch(thread._id, { loanId: undefined });
}

const participantsAt = (ctx: QueryCtx, phone: string): Promise<Participant[]> =>
  ctx.db
    .query("smsParticipants")
    .withIndex("by_phoneNumber", (q) => q.eq("phoneNumber", phone))
    .collect();

const callByName = (ctx: MutationCtx, contact: Doc<"contacts">, participant: Participant) =>
  rename(ctx, contact, participant, {
    name: contact.fullName ?? "",
    email: contact.email ?? "",
    entity: { kind: "contact", contactId: contact._id },
  });

export const callByNumber = (ctx: MutationCtx, contact: Doc<"contacts">, participant: Participant) =>
  rename(ctx, contact, participant, { name: "", email: "", entity: { kind: "phone" } });

async function rename(
  ctx: MutationCtx,
  contact: Doc<"contacts">,
  { _id, conversationId }: Participant,
  fields: Pick<Participant, "name" | "email" | "entity">,
): Promise<void> {
  const conversation = await ctx.db.get(conversationId);
  if (conversation?.orgId !== contact.orgId) return;
  await ctx.db.patch(_id, fields);
  const latest = await messagesOf(ctx, conversationId).first();
  const participants = await participantsOf(ctx, conversationId);
  const searchText = searchTextOf(participants, latest?.body);
  const loanId = await loanAfterRenaming(ctx, conversation, participants, contact._id);
  await ctx.db.patch(conversationId, { searchText, loanId });
  for (const item of await itemsOf(ctx, conversationId)) await ctx.db.patch(item._id, { searchText });
}

/** What is said to a stranger is no part of the borrower's loan, and what is said to the borrower is. */
async function loanAfterRenaming(
  ctx: QueryCtx,
  { loanId, ownerMembershipId }: Conversation,
  participants: readonly Participant[],
  contactId: Id<"contacts">,
): Promise<Id<"newLoans"> | undefined> {
  const known = participants.flatMap(({ entity }) => (entity.kind === "contact" ? [entity.contactId] : []));
  if (!loanId) {
    const isNamed = known.includes(contactId);
    return isNamed ? (await personFor(ctx, contactId, ownerMembershipId))?.loanId : undefined;
  }
  const onLoan = (await peopleOf(ctx, loanId)).map((person) => person.contactId);
  return onLoan.includes(contactId) && !known.some((id) => onLoan.includes(id)) ? undefined : loanId;
}

export const recipientKeyOf = (recipients: readonly string[]) => recipients.toSorted().join(",");

export async function findByRecipients(
  ctx: QueryCtx,
  ownerMembershipId: Id<"organizationMemberships">,
  recipients: readonly string[],
): Promise<Conversation | null> {
  return ctx.db
    .query("smsConversations")
    .withIndex("by_ownerMembershipId_recipientKey", (q) =>
      q.eq("ownerMembershipId", ownerMembershipId).eq("recipientKey", recipientKeyOf(recipients)),
    )
    .filter((q) => q.neq(q.field("state"), "closed"))
    .first();
}

interface NewConversation {
  owner: Doc<"organizationMemberships">;
  /** The owner's own number. */
  number: string;
  recipients: readonly string[];
  loanId?: Id<"newLoans">;
  state: Conversation["state"];
  at: number;
}

export async function createConversation(
  ctx: MutationCtx,
  { owner, number, recipients, loanId, state, at }: NewConversation,
): Promise<Conversation> {
  const { orgId } = owner;
  const conversationId = await ctx.db.insert("smsConversations", {
    orgId,
    ownerMembershipId: owner._id,
    recipientKey: recipientKeyOf(recipients),
    state,
    loanId,
    createdAt: at,
    updatedAt: at,
    activityAt: at,
    nextIndex: 0,
  });
  const join = (participant: Pick<NewRow<"smsParticipants">, "name" | "email" | "phoneNumber" | "entity">) =>
    ctx.db.insert("smsParticipants", {
      ...participant,
      conversationId,
      createdAt: at,
      phone: participant.phoneNumber,
    });
  await join({
    name: owner.fullName,
    email: "",
    phoneNumber: number,
    entity: { kind: "membership", membershipId: owner._id },
  });
  const loan = loanId && (await ctx.db.get(loanId));
  for (const phoneNumber of recipients) {
    // Couples may share a number: the loan says whom it is about.
    const contact = await contactAt(ctx, orgId, phoneNumber, loan?.primaryContactId);
    await join({
      name: contact?.fullName ?? "",
      email: contact?.email ?? "",
      phoneNumber,
      entity: contact ? { kind: "contact", contactId: contact._id } : { kind: "phone" },
    });
  }
  await ctx.db.insert("inboxItems", {
    orgId,
    membershipId: owner._id,
    kind: "message",
    conversationId,
    activityAt: at,
    archived: false,
    isUnread: false,
    markedUnread: false,
    unreadCount: 0,
    searchText: searchTextOf(await participantsOf(ctx, conversationId)),
  });
  return (await ctx.db.get(conversationId))!;
}

type NewMessage = Omit<NewRow<"smsMessages">, "conversationId" | "index" | "createdAt" | "updatedAt">;

/** Puts a message at the end of its conversation and the conversation on top of its members' lists. */
export async function addMessage(
  ctx: MutationCtx,
  conversation: Conversation,
  message: NewMessage,
  at = Date.now(),
): Promise<Doc<"smsMessages">> {
  const { _id: conversationId, nextIndex: index = 0 } = conversation;
  const messageId = await ctx.db.insert("smsMessages", {
    ...message,
    conversationId,
    index,
    createdAt: at,
    updatedAt: at,
  });
  const participants = await participantsOf(ctx, conversationId);
  const sender = participants.find(({ _id }) => _id === message.participantId);
  const isReceived = sender !== undefined && isRecipient(sender);
  const searchText = searchTextOf(participants, message.body);
  await ctx.db.patch(conversationId, {
    nextIndex: index + 1,
    activityAt: at,
    updatedAt: at,
    searchText,
    ...(conversation.state === "inactive" && { state: "active" as const }),
    // Whoever writes again isn't done with.
    ...(isReceived && { archived: false }),
  });
  for (const item of await itemsOf(ctx, conversationId)) {
    const unreadCount = item.unreadCount + (isReceived ? 1 : 0);
    await ctx.db.patch(item._id, {
      activityAt: at,
      searchText,
      unreadCount,
      isUnread: item.markedUnread || unreadCount > 0,
      ...(isReceived && { archived: false }),
    });
  }
  return (await ctx.db.get(messageId))!;
}

export interface Read {
  markedUnread: boolean;
  throughIndex: number;
  updatedAt: number;
}

/** How far a member has read. Two windows may know different things: the later mark and the further place count. */
export async function mergeRead(ctx: MutationCtx, item: Item, read: Read): Promise<void> {
  const { markedUnread: known, throughIndex = -1, readUpdatedAt = 0 } = item;
  const through = Math.max(throughIndex, read.throughIndex);
  const isNewer = read.updatedAt > readUpdatedAt;
  const markedUnread =
    read.updatedAt === readUpdatedAt ? known && read.markedUnread : isNewer ? read.markedUnread : known;
  const participants = await participantsOf(ctx, item.conversationId!);
  const others = new Set(participants.filter(isRecipient).map(({ _id }) => _id));
  const later = await ctx.db
    .query("smsMessages")
    .withIndex("by_conversationId_index", (q) => q.eq("conversationId", item.conversationId!).gt("index", through))
    .collect();
  const unreadCount = later.filter(({ participantId }) => others.has(participantId)).length;
  await ctx.db.patch(item._id, {
    markedUnread,
    unreadCount,
    isUnread: markedUnread || unreadCount > 0,
    throughIndex: through,
    readUpdatedAt: Math.max(readUpdatedAt, read.updatedAt),
  });
}

export const namesOf = (participants: readonly Participant[]) =>
  participants
    .filter(isRecipient)
    .map(({ name, phoneNumber }) => name.split(" ")[0] || (parseAnyPhone(phoneNumber)?.formatted ?? phoneNumber))
    .join(" and ");
