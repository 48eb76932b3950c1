import { formatLoanKey } from "@velto/loan/loan-key";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { isWorkedOn, removeLead } from "../loan/removeLead";

/** The leads that came together, the first one first. */
export const leadsWith = (ctx: QueryCtx, batch: string, after = 0) =>
  ctx.db.query("rawLeadPayloads").withIndex("by_batch", (q) => q.eq("batch", batch).gt("_creationTime", after));

/** Removes the loans of these leads. Those on which somebody has worked stay, and are named. */
export async function takeBack(
  ctx: MutationCtx,
  leads: readonly Doc<"rawLeadPayloads">[],
  areInvented: boolean,
): Promise<{ removed: number; kept: string[] }> {
  const kept: string[] = [];
  let removed = 0;
  for (const { loanId } of leads) {
    const loan = loanId && (await ctx.db.get(loanId));
    if (!loan) continue;
    if (await isWorkedOn(ctx, loan, areInvented)) kept.push(`${formatLoanKey(loan)} ${loan.borrowerName}`.trim());
    else {
      await removeLead(ctx, loan);
      removed += 1;
    }
  }
  return { removed, kept };
}
