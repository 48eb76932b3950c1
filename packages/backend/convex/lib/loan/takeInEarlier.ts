import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { takeInCalls } from "../calls/noteCall";
import { takeInLetters } from "../messages/takeInLetters";
import { takeInTexts } from "../messages/takeInTexts";
import { takeInMeetings } from "../receiveEvent";
import type { CreatedLoan } from "./createLoan";

/** Members talk, write and agree on a meeting first, and enter the loan then: it gets what they had with its borrower. */
export async function takeInEarlier(
  ctx: MutationCtx,
  loan: CreatedLoan,
  member: Doc<"organizationMemberships">,
): Promise<void> {
  const person = loan.personIds[0] && (await ctx.db.get(loan.personIds[0]));
  if (!person) return;
  const { mobilePhone: phone = "", email = "" } = person;
  const { _id: membershipId } = member;
  await takeInCalls(ctx, loan, { membershipId, phone });
  await takeInTexts(ctx, loan, { membershipId, phone });
  await takeInLetters(ctx, loan, membershipId, person);
  await takeInMeetings(ctx, member, email);
}
