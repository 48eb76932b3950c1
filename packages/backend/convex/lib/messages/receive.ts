import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { arrivalAt } from "../calls/parties";
import { followWish } from "../engagement/followWish";
import { recordActivity } from "../loan/activity";
import { peopleOf } from "../loan/loanPeople";
import { notify } from "../notifications/notify";
import { followAnswer } from "../sequences/answers";
import { cutText } from "../text";
import { addMessage, createConversation, findByRecipients, isRecipient, participantsOf } from "./conversations";
import { messagesOf } from "./latest";

export interface ArrivedText {
  from: string;
  to: string;
  body?: string;
  externalId: string;
  media?: { storageId: Id<"_storage">; contentType: string; size: number; filename: string }[];
  conversationId?: Id<"smsConversations">;
}

const PREVIEW = 280;

/** A text from outside. The company repeats a report until it is answered: each text is taken once. */
export async function receiveText(ctx: MutationCtx, text: ArrivedText): Promise<void> {
  const { from, to, body, externalId, media = [] } = text;
  const known = await ctx.db
    .query("smsMessages")
    .withIndex("by_externalId", (q) => q.eq("externalId", externalId))
    .first();
  const numbers = await ctx.db
    .query("telephonyNumbers")
    .withIndex("by_number", (q) => q.eq("number", to))
    .collect();
  const number = numbers.find(({ enabled }) => enabled);
  const arrival = number && (await arrivalAt(ctx, number, from));
  if (known || !arrival) {
    for (const { storageId } of media) await ctx.storage.delete(storageId);
    return;
  }
  const { member: owner } = arrival;
  const { orgId } = owner;
  const wish = await followWish(ctx, orgId, from, body ?? "");
  const named = text.conversationId && (await ctx.db.get(text.conversationId));
  const conversation =
    (named?.ownerMembershipId === owner._id ? named : null) ??
    (await findByRecipients(ctx, owner._id, [from])) ??
    (await createConversation(ctx, {
      owner,
      number: to,
      recipients: [from],
      loanId: arrival.loan?._id,
      state: "active",
      at: Date.now(),
    }));
  const sender = (await participantsOf(ctx, conversation._id)).find(
    (one) => isRecipient(one) && one.phoneNumber === from,
  );
  if (!sender) return;
  const attachments = [];
  for (const { storageId, contentType, size, filename } of media) {
    const key = crypto.randomUUID();
    const file = { key, orgId, membershipId: owner._id, purpose: "smsMedia" as const, storageId, contentType, size };
    await ctx.db.insert("files", { ...file, fileName: filename, state: "used" });
    attachments.push({ contentType, externalId: key, filename, size, storageId: key });
  }
  const message = await addMessage(ctx, conversation, {
    participantId: sender._id,
    body,
    attachments,
    externalId,
    deliveryStatus: "delivered",
  });
  await notify(ctx, {
    membershipIds: [owner._id],
    payload: {
      kind: "newSms",
      conversationId: conversation._id,
      messageId: message._id,
      senderPhone: from,
      ...(body && { preview: cutText(body, PREVIEW)[0] }),
      ...(sender.name && { senderName: sender.name }),
    },
    subjectId: conversation._id,
  });
  const loan = (conversation.loanId && (await ctx.db.get(conversation.loanId))) ?? arrival.loan;
  if (!loan) return;
  await writeIntoLog(ctx, loan, message, sender);
  // A word for the machine needs no answer.
  if (wish.kind === "stop" || wish.kind === "start") return;
  const contact = sender.entity.kind === "contact" ? await ctx.db.get(sender.entity.contactId) : null;
  const before = await messagesOf(ctx, conversation._id)
    .filter((q) => q.neq(q.field("participantId"), sender._id))
    .first();
  const answer = { contact, from, toId: owner._id, medium: "sms" as const, wish, text: body || "Sent a file." };
  await followAnswer(ctx, loan, answer, before?.createdAt);
}

async function writeIntoLog(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  message: Doc<"smsMessages">,
  { phoneNumber, name }: Doc<"smsParticipants">,
): Promise<void> {
  const person = (await peopleOf(ctx, loan._id)).find(({ mobilePhone }) => mobilePhone === phoneNumber);
  await ctx.db.patch(loan._id, { lastContactedAt: message.createdAt });
  await recordActivity(ctx, {
    loan,
    actor: person ? { kind: "person", personId: person._id } : { kind: "system", label: name || phoneNumber },
    actionText: "sent a text",
    event: { kind: "messaged" },
    entities: [{ kind: "sms", messageId: message._id }],
  });
}
