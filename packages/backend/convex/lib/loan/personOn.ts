import type { Doc } from "../../_generated/dataModel";
import { fail } from "../errors";
import type { MemberQueryCtx } from "../functions";
import { findId } from "../rows";

/** Links that were sent out earlier name people by their ids in the older model. */
export async function personOn(
  ctx: MemberQueryCtx,
  loan: Doc<"newLoans">,
  personId: string,
): Promise<Doc<"loanPeople">> {
  const id = findId(ctx, "loanPeople", personId);
  const person =
    (id && (await ctx.db.get(id))) ??
    (await ctx.db
      .query("loanPeople")
      .withIndex("by_legacyBorrowerId", (q) => q.eq("legacyBorrowerId", personId))
      .first());
  return person?.loanId === loan._id ? person : fail("This person is no longer on the loan.");
}
