import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

/** The row of the older application model by which some notifications name a loan. */
export async function applicationFor(
  ctx: MutationCtx,
  loan: Pick<Doc<"newLoans">, "_id" | "orgId">,
): Promise<Id<"applications">> {
  const known = await ctx.db
    .query("applications")
    .withIndex("by_loanId", (q) => q.eq("loanId", loan._id))
    .first();
  return known?._id ?? ctx.db.insert("applications", { orgId: loan.orgId, loanId: loan._id });
}
