import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { takeInCalls } from "../calls/noteCall";
import { takeInLetters } from "../messages/takeInLetters";
import { takeInTexts } from "../messages/takeInTexts";
import { takeInMeetings } from "../receiveEvent";

type Person = Doc<"loanPeople">;

/**
 * Members often talk, write and agree on a meeting before they enter the loan, its next borrower or a new number: the
 * loan then gets what they had with that person.
 */
export async function takeInEarlier(
  ctx: MutationCtx,
  member: Doc<"organizationMemberships">,
  person: Person,
  before?: Pick<Person, "mobilePhone" | "email">,
): Promise<void> {
  const { mobilePhone, email } = person;
  const told = () => messagesInLog(ctx, person.loanId);
  if (mobilePhone && mobilePhone !== before?.mobilePhone) {
    await takeInCalls(ctx, member._id, person);
    await takeInTexts(ctx, member._id, person, told);
  }
  if (email && email !== before?.email) {
    await takeInLetters(ctx, member, person, told);
    await takeInMeetings(ctx, member, email);
  }
}

/** A number or address may be changed and put back. */
async function messagesInLog(ctx: QueryCtx, loanId: Id<"newLoans">): Promise<Set<string>> {
  const log = await ctx.db
    .query("activities")
    .withIndex("by_loanId_happenedAt", (q) => q.eq("loanId", loanId))
    .collect();
  return new Set(log.flatMap(({ entities }) => entities.flatMap((one) => ("messageId" in one ? one.messageId : []))));
}
