import { v } from "convex/values";
import { findId } from "./lib/rows";
import { memberMutation, memberQuery } from "./lib/functions";
import { formatLoanKey } from "@velto/loan/loan-key";
import { canOpenLoan, loanById } from "./lib/loan/loanAccess";

/** Oldest first, under the names that the borrowers have now. */
export const listMine = memberQuery({
  anyRole: true,
  args: {},
  handler: async ({ db, caller }) => {
    const favorites = await db
      .query("memberFavorites")
      .withIndex("by_membershipId_appId", (q) => q.eq("membershipId", caller.membership._id))
      .collect();
    favorites.sort((a, b) => a._creationTime - b._creationTime);
    const rows = await Promise.all(
      favorites.map(async (favorite) => {
        const loan = await db.get(favorite.appId);
        if (!loan || !canOpenLoan(caller, loan)) return null;
        return { ...favorite, name: loan.borrowerName, email: loan.email ?? "" };
      }),
    );
    return rows.filter((row) => row !== null);
  },
});

export const insert = memberMutation({
  right: "staff",
  args: { appId: v.id("newLoans"), appIdentifier: v.string() },
  handler: async (ctx, { appId }) => {
    const { membership } = ctx.caller;
    const loan = await loanById(ctx, appId);
    const known = await ctx.db
      .query("memberFavorites")
      .withIndex("by_membershipId_appId", (q) => q.eq("membershipId", membership._id).eq("appId", loan._id))
      .unique();
    if (known) return;
    await ctx.db.insert("memberFavorites", {
      membershipId: membership._id,
      orgId: loan.orgId,
      appId: loan._id,
      appIdentifier: formatLoanKey(loan),
      name: loan.borrowerName,
      email: loan.email ?? "",
    });
  },
});

/** A star that is clicked again before its row has an id sends one that was never stored: nothing to do. */
export const remove = memberMutation({
  right: "staff",
  args: { id: v.string() },
  handler: async (ctx, { id }) => {
    const favoriteId = findId(ctx, "memberFavorites", id);
    const favorite = favoriteId && (await ctx.db.get(favoriteId));
    if (favorite && favorite.membershipId === ctx.caller.membership._id) await ctx.db.delete(favorite._id);
  },
});
