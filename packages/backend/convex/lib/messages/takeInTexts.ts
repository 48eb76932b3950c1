import { parseAnyPhone } from "@velto/utils/phone";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
import { noteContact } from "../loan/salesMilestone";
import { findByRecipients, isRecipient, messagesOf, participantsOf } from "./conversationRows";
import { namesOf } from "./conversations";

const LATEST = 20;

/** A borrower may text before their loan is entered: its log then says that they did. The words stay with the member. */
export async function takeInTexts(
  ctx: MutationCtx,
  membershipId: Id<"organizationMemberships">,
  { _id: personId, loanId, orgId }: Doc<"loanPeople">,
  phone: string,
  findTold: () => Promise<ReadonlySet<string>>,
): Promise<void> {
  const number = parseAnyPhone(phone)?.e164;
  const conversation = number && (await findByRecipients(ctx, membershipId, [number]));
  if (!conversation) return;
  const people = await participantsOf(ctx, conversation._id);
  const texts = await messagesOf(ctx, conversation._id).take(LATEST);
  const told = await findTold();
  for (const { _id: messageId, participantId, createdAt: happenedAt } of texts.toReversed()) {
    if (told.has(messageId)) continue;
    const isTheirs = people.some((one) => one._id === participantId && isRecipient(one));
    await recordActivity(ctx, {
      loan: { _id: loanId, orgId },
      actor: isTheirs ? { kind: "person", personId } : { kind: "member", membershipId },
      actionText: isTheirs ? "sent a text" : `texted ${namesOf(people)}`,
      event: { kind: "messaged" },
      entities: [{ kind: "sms", messageId, isPrivate: true }],
      happenedAt,
      way: number,
    });
    await noteContact(ctx, loanId, happenedAt, isTheirs ? "contacted" : "attempted");
  }
}
