import { v } from "convex/values";
import type { Id } from "./_generated/dataModel";
import type { QueryCtx } from "./_generated/server";
import { findId } from "./lib/rows";
import { memberMutation, memberQuery } from "./lib/functions";
import { formatLoanKey } from "@velto/loan/loan-key";
import { canOpenLoan, loanById } from "./lib/loan/loanAccess";

/** Oldest first, with the borrowers' current names. */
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

const starOf = ({ db }: QueryCtx, membershipId: Id<"organizationMemberships">, appId: Id<"newLoans">) =>
  db
    .query("memberFavorites")
    .withIndex("by_membershipId_appId", (q) => q.eq("membershipId", membershipId).eq("appId", appId))
    .unique();

export const insert = memberMutation({
  right: "staff",
  args: { appId: v.id("newLoans"), appIdentifier: v.string() },
  handler: async (ctx, { appId }) => {
    const { membership } = ctx.caller;
    const loan = await loanById(ctx, appId);
    if (await starOf(ctx, membership._id, loan._id)) return;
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

/** A star that is clicked again before its row has an id is found by its loan. */
export const remove = memberMutation({
  right: "staff",
  args: { id: v.string(), appId: v.optional(v.id("newLoans")) },
  handler: async (ctx, { id, appId }) => {
    const { _id: membershipId } = ctx.caller.membership;
    const favoriteId = findId(ctx, "memberFavorites", id);
    const favorite = favoriteId ? await ctx.db.get(favoriteId) : appId && (await starOf(ctx, membershipId, appId));
    if (favorite?.membershipId === membershipId) await ctx.db.delete(favorite._id);
  },
});
