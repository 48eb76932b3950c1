import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { applicationFor } from "../loan/applications";
import { notify } from "../notifications/notify";

/** Tells the reviewer of a document that was read and needs a person's eyes. */
export async function askForReview(ctx: MutationCtx, loan: Doc<"newLoans">, id: Id<"documents">): Promise<void> {
  const document = await ctx.db.get(id);
  if (document?.stage !== "needs_review" || !document.reviewerMembershipId) return;
  const { title, reviewerMembershipId } = document;
  const { orgId, _id: loanId, teamIdentifier, loanNumber } = loan;
  const known = await ctx.db
    .query("conditionWorkItems")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .filter((q) => q.eq(q.field("title"), title))
    .first();
  const conditionWorkItemId =
    known?._id ?? (await ctx.db.insert("conditionWorkItems", { orgId, loanId, title, status: "open" }));
  await notify(ctx, {
    membershipIds: [reviewerMembershipId],
    payload: {
      kind: "reviewAssigned",
      conditionTitle: title,
      conditionWorkItemId,
      appId: await applicationFor(ctx, loan),
      teamIdentifier,
      loanNumber: Number(loanNumber),
    },
    subjectId: id,
    loan,
  });
}
