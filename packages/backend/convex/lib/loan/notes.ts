import type { Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { cutText } from "../text";

/** Stays below what a row may hold, whatever the alphabet. */
export const PART_LENGTH = 300_000;

export const notesOf = ({ db }: QueryCtx, loanId: Id<"newLoans">) =>
  db
    .query("loanNotes")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .unique();

export const snapshotOf = ({ db }: QueryCtx, loanId: Id<"newLoans">) =>
  db
    .query("loanNoteSnapshots")
    .withIndex("by_loanId_part", (q) => q.eq("loanId", loanId))
    .collect();

export async function insertSnapshot(
  { db }: MutationCtx,
  { loanId, version, content }: { loanId: Id<"newLoans">; version: number; content: string },
): Promise<void> {
  for (const [part, text] of cutText(content, PART_LENGTH).entries())
    await db.insert("loanNoteSnapshots", { loanId, version, part, text });
}
