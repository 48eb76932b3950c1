import { v } from "convex/values";
import { memberMutation, memberQuery } from "./lib/functions";
import { formatLoanKey } from "@velto/loan/loan-key";
import { canOpenLoan, loanByKey } from "./lib/loan/loanAccess";

const SHOWN = 20;

export const listMine = memberQuery({
  anyRole: true,
  args: {},
  handler: async ({ db, caller }) => {
    const views = await db
      .query("recentlyViewedLoans")
      .withIndex("by_membershipId_viewedAt", (q) => q.eq("membershipId", caller.membership._id))
      .order("desc")
      .take(SHOWN);
    const rows = await Promise.all(
      views.map(async ({ loanId, viewedAt }) => {
        const loan = await db.get(loanId);
        return loan && canOpenLoan(caller, loan) ? { loanId, identifier: formatLoanKey(loan), viewedAt } : null;
      }),
    );
    return rows.filter((row) => row !== null);
  },
});

export const recordView = memberMutation({
  right: "staff",
  args: { loanKey: v.string() },
  handler: async (ctx, { loanKey }) => {
    const membershipId = ctx.caller.membership._id;
    const loan = await loanByKey(ctx, loanKey);
    const known = await ctx.db
      .query("recentlyViewedLoans")
      .withIndex("by_membershipId_loanId", (q) => q.eq("membershipId", membershipId).eq("loanId", loan._id))
      .unique();
    const viewedAt = Date.now();
    if (known) await ctx.db.patch(known._id, { viewedAt });
    else await ctx.db.insert("recentlyViewedLoans", { membershipId, loanId: loan._id, viewedAt });
  },
});
