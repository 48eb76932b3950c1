import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { type Caller, hasRight } from "../caller";
import { fail } from "../errors";
import { loanById } from "../loan/loanAccess";
import { HANDED_ON, whoSeesTo } from "../organization/takeOver";
import { findId, ownRow } from "../rows";

export type LoanDocument = Doc<"documents">;

/** A document of this loan by its id in an address, which may be any text; else null. */
export async function findLoanDocument(ctx: QueryCtx, loan: Doc<"newLoans">, entryId: string) {
  const id = findId(ctx, "documents", entryId);
  const document = id ? await ctx.db.get(id) : null;
  return document?.loanId === loan._id ? document : null;
}

export async function loanDocument(ctx: QueryCtx, loan: Doc<"newLoans">, entryId: string): Promise<LoanDocument> {
  return (await findLoanDocument(ctx, loan, entryId)) ?? fail("This document no longer exists.");
}

/** A document that is named without its loan: the caller must be able to open that. */
export async function openedDocument(ctx: QueryCtx & { caller: Caller }, id: Id<"documents">) {
  const document = await ownRow(ctx, "documents", id);
  return { document, loan: await loanById(ctx, document.loanId) };
}

/**
 * Reviews that wait for a loan's former officer, or for nobody while it had none, go to the new one. So do documents
 * that are being read just now or were reviewed: they may need a review again.
 */
export async function handOverReviews(
  ctx: MutationCtx,
  loan: Doc<"newLoans">,
  to: Id<"organizationMemberships">,
): Promise<void> {
  const from = await reviewerFor(ctx, loan);
  const reviewed = await ctx.db
    .query("documents")
    .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
    .filter((q) => q.eq(q.field("reviewerMembershipId"), from))
    .collect();
  for (const { _id } of reviewed.filter(({ stage }) => from !== undefined || stage === "needs_review"))
    await ctx.db.patch(_id, { reviewerMembershipId: to });
}

/**
 * A review ends with its reviewer's word, so those of a member who has left would never end. Returns whether there are
 * more.
 */
export async function handOnReviewsOf(ctx: MutationCtx, left: Id<"organizationMemberships">): Promise<boolean> {
  const reviewed = await ctx.db
    .query("documents")
    .withIndex("by_reviewerMembershipId_stage", (q) => q.eq("reviewerMembershipId", left))
    .take(HANDED_ON);
  for (const { _id, loanId } of reviewed)
    await ctx.db.patch(_id, { reviewerMembershipId: await reviewerFor(ctx, await ctx.db.get(loanId)) });
  return reviewed.length === HANDED_ON;
}

/** The loan's officer, else an administrator: a document without a reviewer would never be reviewed. */
export const reviewerFor = async (ctx: QueryCtx, loan: Doc<"newLoans"> | null) =>
  loan ? (await whoSeesTo(ctx, { orgId: loan.orgId, loan }))?._id : undefined;

export const decidesDocuments = (caller: Caller): boolean =>
  hasRight(caller, "manage") || caller.role === "processor" || caller.role === "underwriter";

/** The member who was asked for the review, and those who decide about documents. */
export const mayEndReview = (caller: Caller, { stage, reviewerMembershipId, notRelevant }: LoanDocument): boolean =>
  stage === "needs_review" &&
  !notRelevant &&
  (reviewerMembershipId === caller.membership._id || decidesDocuments(caller));

/** A document that a member has added by mistake. Borrowers' own papers stay. */
export const mayRemove = (caller: Caller, { addedByMembershipId: addedBy }: LoanDocument): boolean =>
  addedBy !== undefined && (addedBy === caller.membership._id || decidesDocuments(caller));

/** The upload in which a document came, or itself. */
export const uploadOf = async (ctx: QueryCtx, document: LoanDocument): Promise<LoanDocument> =>
  (document.sourceDocumentId && (await ctx.db.get(document.sourceDocumentId))) || document;

/** How many of its signatures a document has. */
export const signingOf = (signedCount: number, totalCount: number) => ({
  signedCount,
  totalCount,
  signingStatus: signedCount >= totalCount ? "signed" : signedCount > 0 ? "partially_signed" : "awaiting_signatures",
});

export const latestRun = (ctx: QueryCtx, documentId: Id<"documents">) =>
  ctx.db
    .query("documentProcessingRuns")
    .withIndex("by_documentId", (q) => q.eq("documentId", documentId))
    .order("desc")
    .first();

/**
 * The names in a document, such as an employer's or a bank's, by which a search finds it. Numbers stay with its fields.
 */
export const namesIn = (fields: Doc<"documentExtractions">["fields"]): string[] =>
  fields.flatMap(({ value }) => (typeof value === "string" && !/\d/.test(value) ? value : []));

export const latestExtraction = (ctx: QueryCtx, documentId: Id<"documents">) =>
  ctx.db
    .query("documentExtractions")
    .withIndex("by_documentId", (q) => q.eq("documentId", documentId))
    .order("desc")
    .first();
