import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { HANDED_ON, whoSeesTo } from "../organization/takeOver";
import { type Conversation, findByRecipients, isRecipient, messagesOf, participantsOf } from "./conversationRows";
import { addMessage, createConversation, type Item } from "./conversations";
import { threadItemOf, listThread } from "./threads";

type Member = Doc<"organizationMemberships">;

/** Among so many texts the unread ones are looked for. */
const MOST = 200;

/**
 * Unread texts, and unread letters that belong to a loan, of a member who has left go to the member who would get them
 * now. Returns whether there are more.
 */
export async function handOnUnreadOf(ctx: MutationCtx, left: Id<"organizationMemberships">): Promise<boolean> {
  let texts = 0;
  const unread = await ctx.db
    .query("inboxItems")
    .withIndex("by_membershipId_archived_isUnread_activityAt", (q) =>
      q.eq("membershipId", left).eq("archived", false).eq("isUnread", true),
    )
    .take(HANDED_ON);
  for (const item of unread) {
    // Each is written anew, and a hosted deployment counts what that takes.
    if (texts >= MOST) return true;
    const conversation = item.conversationId && (await ctx.db.get(item.conversationId));
    const thread = item.threadId && (await ctx.db.get(item.threadId));
    const loanId = (conversation || thread)?.loanId;
    const next = await whoSeesTo(ctx, { orgId: item.orgId, loan: loanId && (await ctx.db.get(loanId)) });
    if (!next) return false;
    if (conversation) await handOnTexts(ctx, conversation, item, next);
    // Private letters, as from a doctor, stay with the member who left.
    else if (thread?.loanId && !(await threadItemOf(ctx, next._id, thread._id)))
      await listThread(ctx, thread, next, null, { markedUnread: item.markedUnread });
    texts += item.unreadCount;
    // The sign-in service may report more than once that a member has left.
    await ctx.db.patch(item._id, {
      isUnread: false,
      markedUnread: false,
      unreadCount: 0,
      ...(conversation && { throughIndex: (conversation.nextIndex ?? 0) - 1 }),
      ...(thread && { readThrough: thread.timestamp }),
    });
  }
  return unread.length === HANDED_ON;
}

/** The texts join the next member's own conversation with the same people, and are answered from there. */
async function handOnTexts(ctx: MutationCtx, conversation: Conversation, item: Item, next: Member): Promise<void> {
  const people = await participantsOf(ctx, conversation._id);
  const phoneOf = new Map(people.filter(isRecipient).map((one) => [one._id, one.phoneNumber]));
  const texts = (await messagesOf(ctx, conversation._id).take(MOST))
    .filter(({ participantId }) => phoneOf.has(participantId))
    .slice(0, Math.max(1, item.unreadCount))
    .toReversed();
  if (texts.length === 0) return;
  const recipients = [...phoneOf.values()];
  const own =
    (await findByRecipients(ctx, next._id, recipients)) ??
    (await createConversation(ctx, {
      owner: next,
      number: people.find((one) => !isRecipient(one))?.phoneNumber ?? "",
      recipients,
      loanId: conversation.loanId,
      state: "active",
      at: conversation.createdAt,
    }));
  const senders = (await participantsOf(ctx, own._id)).filter(isRecipient);
  for (const text of texts) {
    const sender = senders.find(({ phoneNumber }) => phoneNumber === phoneOf.get(text.participantId));
    const current = (await ctx.db.get(own._id))!;
    const at = Math.max(text.createdAt, current.activityAt ?? 0);
    // Reports of the telephone company are about the first copy.
    const { body, attachments, deliveryStatus } = text;
    if (sender) await addMessage(ctx, current, { participantId: sender._id, body, attachments, deliveryStatus }, at);
  }
}
