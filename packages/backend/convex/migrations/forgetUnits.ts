import type { Id } from "../_generated/dataModel";
import { changeRows } from "./migration";

/** Every building of several units was taken for one of two, but for those of loan files, which say how many. */
export const forgetUnits = changeRows("loanProperties", async ({ classification, loanId }, ctx) => {
  if (classification?.type !== "multiUnit" || classification.unitCount !== 2) return null;
  const imported = await ctx.db
    .query("activities")
    .withIndex("by_loanId_mergeKey", (q) => q.eq("loanId", loanId as Id<"newLoans">))
    .filter((q) => q.eq(q.field("event.kind"), "imported"))
    .first();
  return imported ? null : { classification: { ...classification, unitCount: undefined } };
});
