import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { fail } from "../errors";
import { loanById } from "../loan/loanAccess";
import { findId, ownRow } from "../rows";

export type LoanDocument = Doc<"documents">;

/** An entry of this loan, whatever text an address holds; else null. */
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

export const latestRun = (ctx: QueryCtx, documentId: Id<"documents">) =>
  ctx.db
    .query("documentProcessingRuns")
    .withIndex("by_documentId", (q) => q.eq("documentId", documentId))
    .order("desc")
    .first();

export const latestExtraction = (ctx: QueryCtx, documentId: Id<"documents">) =>
  ctx.db
    .query("documentExtractions")
    .withIndex("by_documentId", (q) => q.eq("documentId", documentId))
    .order("desc")
    .first();
