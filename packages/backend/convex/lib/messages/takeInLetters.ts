import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
import { noteContact } from "../loan/salesMilestone";
import { itemOf } from "./threads";

interface NewLoan extends Pick<Doc<"newLoans">, "_id" | "orgId"> {
  personIds: readonly Id<"loanPeople">[];
}

const LATEST = 20;

/** Who writes to a member first and gets their loan then is no stranger any more, and what came along can be filed there. */
export async function takeInLetters(
  ctx: MutationCtx,
  loan: NewLoan,
  { membershipId, email }: { membershipId: Id<"organizationMemberships">; email: string },
): Promise<void> {
  const address = email.trim().toLowerCase();
  const person = loan.personIds[0] && (await ctx.db.get(loan.personIds[0]));
  if (!address || !person) return;
  const threads = await ctx.db
    .query("emailThreads")
    .withIndex("by_orgId_strangerAddress_topic", (q) => q.eq("orgId", loan.orgId).eq("strangerAddress", address))
    .take(LATEST);
  for (const { _id: threadId } of threads) {
    if (!(await itemOf(ctx, membershipId, threadId))) continue;
    await ctx.db.patch(threadId, { contactId: person.contactId, loanId: loan._id, strangerAddress: undefined });
    const letters = await ctx.db
      .query("emailMessages")
      .withIndex("by_threadId_timestamp", (q) => q.eq("threadId", threadId))
      .order("desc")
      .take(LATEST);
    for (const { _id: messageId, direction, timestamp } of letters) {
      if (direction === "outbound") continue;
      const happenedAt = Date.parse(timestamp);
      await recordActivity(ctx, {
        loan,
        actor: { kind: "person", personId: person._id },
        actionText: "sent an email",
        event: { kind: "messaged" },
        entities: [{ kind: "email", messageId }],
        happenedAt,
      });
      await noteContact(ctx, loan._id, happenedAt, "contacted");
    }
  }
}
