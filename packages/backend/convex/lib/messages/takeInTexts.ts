import { parseAnyPhone } from "@velto/utils/phone";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
import { peopleAt } from "../loan/loanPeople";
import { noteContact } from "../loan/salesMilestone";
import { findByRecipients, isRecipient, namesOf, participantsOf } from "./conversations";
import { messagesOf } from "./latest";

interface NewLoan extends Pick<Doc<"newLoans">, "_id" | "orgId"> {
  personIds: readonly Id<"loanPeople">[];
}

const LATEST = 20;

/** A number may be changed and put back. */
async function textsInLog(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Set<string>> {
  const log = await ctx.db
    .query("activities")
    .withIndex("by_loanId_happenedAt", (q) => q.eq("loanId", loanId))
    .collect();
  return new Set(log.flatMap(({ entities }) => entities.flatMap((one) => (one.kind === "sms" ? one.messageId : []))));
}

/**
 * Who writes first gets their loan, or is found on it by a new number, then: its log tells what was said, also to whoever
 * works on it next.
 */
export async function takeInTexts(
  ctx: MutationCtx,
  loan: NewLoan,
  { membershipId, phone }: { membershipId: Id<"organizationMemberships">; phone: string },
): Promise<void> {
  const number = parseAnyPhone(phone)?.e164;
  const conversation = number && (await findByRecipients(ctx, membershipId, [number]));
  const [personId] = loan.personIds;
  // What somebody with another loan has written stands in that one's log.
  if (!conversation || !personId || (await peopleAt(ctx, loan.orgId, number)).length > 1) return;
  const people = await participantsOf(ctx, conversation._id);
  const texts = await messagesOf(ctx, conversation._id).take(LATEST);
  const told = await textsInLog(ctx, loan._id);
  for (const { _id: messageId, participantId, createdAt: happenedAt } of texts.toReversed()) {
    if (told.has(messageId)) continue;
    const isTheirs = people.some((one) => one._id === participantId && isRecipient(one));
    await recordActivity(ctx, {
      loan,
      actor: isTheirs ? { kind: "person", personId } : { kind: "member", membershipId },
      actionText: isTheirs ? "sent a text" : `texted ${namesOf(people)}`,
      event: { kind: "messaged" },
      entities: [{ kind: "sms", messageId }],
      happenedAt,
    });
    await noteContact(ctx, loan._id, happenedAt, isTheirs ? "contacted" : "attempted");
  }
}
