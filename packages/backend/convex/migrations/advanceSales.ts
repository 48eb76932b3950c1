import { derivedStanding, furthestMilestone } from "@velto/loan/derived-standing";
import type { Doc } from "../_generated/dataModel";
import { unfollowed } from "../lib/following";
import { LoanCounting } from "../lib/loan/loanCounts";
import { withMilestone } from "../lib/loan/salesMilestone";
import { changeRows } from "./migration";

/** Sales stayed where they had begun, whatever happened to the loan. */
export const advanceSales = changeRows("newLoans", async (row, ctx) => {
  const stored = row as Doc<"newLoans">;
  const reached = stored.lastContactedAt === undefined ? undefined : "attempted";
  const salesMilestone = furthestMilestone(stored.salesMilestone, reached);
  const loan = await withMilestone(ctx, { ...stored, salesMilestone }, false);
  const { salesMilestone: milestone, qualifiedPriority } = derivedStanding(loan);
  if (milestone === stored.salesMilestone && qualifiedPriority === stored.qualifiedPriority) return null;
  const counting = new LoanCounting();
  counting.change(stored, { ...stored, qualifiedPriority });
  await counting.store(unfollowed(ctx));
  return { salesMilestone: milestone, qualifiedPriority };
});
