import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

type Message = Doc<"smsMessages">;
export type Conversation = Doc<"smsConversations">;
export type Participant = Doc<"smsParticipants">;

export const participantsOf = (ctx: QueryCtx, conversationId: Id<"smsConversations">): Promise<Participant[]> =>
  ctx.db
    .query("smsParticipants")
    .withIndex("by_conversationId", (q) => q.eq("conversationId", conversationId))
    .collect();

export const isRecipient = ({ entity }: Participant) => entity.kind !== "membership";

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
    .first();
}

/** More conversations than any person has with us. */
const MOST_WITH_ONE = 50;

/** The conversations in which a person gets texts from us, from any member, and their place there. The latest first. */
export async function placesOf(
  ctx: QueryCtx,
  phoneNumber: string,
): Promise<{ place: Participant; conversation: Conversation }[]> {
  const places = await ctx.db
    .query("smsParticipants")
    .withIndex("by_phoneNumber", (q) => q.eq("phoneNumber", phoneNumber))
    .order("desc")
    .take(MOST_WITH_ONE);
  return Promise.all(
    places
      .filter(isRecipient)
      .map(async (place) => ({ place, conversation: (await ctx.db.get(place.conversationId))! })),
  );
}

/** For the preview. Lists come again with each text, and are most of what comes then. */
const LISTED = 1;

/** The newest first. */
export const messagesOf = (ctx: QueryCtx, conversationId: Id<"smsConversations">) =>
  ctx.db
    .query("smsMessages")
    .withIndex("by_conversationId_index", (q) => q.eq("conversationId", conversationId))
    .order("desc");

const copiesOf = (ctx: QueryCtx, conversationId: Id<"smsConversations">) =>
  ctx.db
    .query("smsLatest")
    .withIndex("by_conversationId", (q) => q.eq("conversationId", conversationId))
    .first();

/**
 * What lists show of a conversation, the newest first. Messages are by far the most of what is stored: a list that read them
 * would have to wait after a start until all of them are there.
 */
export async function listedMessages(ctx: QueryCtx, conversationId: Id<"smsConversations">): Promise<Message[]> {
  const { messages = [] } = (await copiesOf(ctx, conversationId)) ?? {};
  return messages.map(({ messageId: _id, creationTime: _creationTime, ...message }) => ({
    _id,
    _creationTime,
    ...message,
  }));
}

/** The inbox shows these without reading conversations. */
export async function renewListed(ctx: MutationCtx, conversationId: Id<"smsConversations">): Promise<void> {
  const latest = await messagesOf(ctx, conversationId).take(LISTED);
  const messages = latest.map(({ _id: messageId, _creationTime: creationTime, ...message }) => ({
    messageId,
    creationTime,
    ...message,
  }));
  const known = await copiesOf(ctx, conversationId);
  if (known) await ctx.db.patch(known._id, { messages });
  else await ctx.db.insert("smsLatest", { conversationId, messages });
}
