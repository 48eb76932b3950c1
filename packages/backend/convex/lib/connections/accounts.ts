import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

export type Account = Doc<"accountConnections">;

/** States in which an account does nothing until its member signs in anew. */
const RESTING = new Set(["CONNECTING", "ERROR", "STOPPED", "CREDENTIALS", "PERMISSIONS"]);

export const isResting = ({ status }: Pick<Account, "status">): boolean => RESTING.has(status);

export const accountsOf = (ctx: QueryCtx, membershipId: Id<"organizationMemberships">): Promise<Account[]> =>
  ctx.db
    .query("accountConnections")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .collect();

/** The account behind the member's calendar and mail: of several that work, the oldest. */
export async function workingAccount(
  ctx: QueryCtx,
  membershipId: Id<"organizationMemberships">,
): Promise<Account | null> {
  return (await accountsOf(ctx, membershipId)).find((account) => !isResting(account)) ?? null;
}

/** Where answers to a member's letters go. */
export async function mailAddressOf(
  ctx: QueryCtx,
  { _id, userId }: Doc<"organizationMemberships">,
): Promise<string | undefined> {
  return (await workingAccount(ctx, _id))?.username ?? (await ctx.db.get(userId))?.email;
}
