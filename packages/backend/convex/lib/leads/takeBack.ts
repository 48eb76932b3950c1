import { formatLoanKey } from "@velto/loan/loan-key";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { isWorkedOn, removeLead } from "../loan/removeLead";

/** The leads that came together, the first one first. */
export const leadsWith = (ctx: QueryCtx, batch: string, after = 0) =>
  ctx.db.query("rawLeadPayloads").withIndex("by_batch", (q) => q.eq("batch", batch).gt("_creationTime", after));

/** Removes the loans of these leads. Those on which a member has worked stay, and are named. */
export async function takeBack(
  ctx: MutationCtx,
  leads: readonly Doc<"rawLeadPayloads">[],
  areInvented: boolean,
): Promise<{ removed: number; kept: string[] }> {
  const kept: string[] = [];
  let removed = 0;
  for (const { loanId, batch } of leads) {
    const loan = loanId && (await ctx.db.get(loanId));
    if (!loan) continue;
    if (await isWorkedOn(ctx, loan, areInvented)) kept.push(`${formatLoanKey(loan)} ${loan.borrowerName}`.trim());
    else {
      await removeLead(ctx, loan);
      // One that was posted has news of its own, all leads of a file share theirs.
      for (const subjectId of [loan._id, batch!])
        if (loan.assignedLoanOfficerId) await withdrawNews(ctx, loan.assignedLoanOfficerId, subjectId);
      removed += 1;
    }
  }
  return { removed, kept };
}

/** Takes back the officer's notification of a new lead: its loan is deleted. */
async function withdrawNews(
  ctx: MutationCtx,
  officerId: Id<"organizationMemberships">,
  subjectId: string,
): Promise<void> {
  const news = await ctx.db
    .query("notificationEvents")
    .withIndex("by_membershipId_kind_subjectId", (q) =>
      q.eq("membershipId", officerId).eq("kind", "newLead").eq("subjectId", subjectId),
    )
    .collect();
  for (const { _id } of news) await ctx.db.delete(_id);
}
