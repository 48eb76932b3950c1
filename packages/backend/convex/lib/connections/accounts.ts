import { worksHere } from "@velto/definitions/rights";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { membershipOf, membershipsOf } from "../caller";
import { wayOf } from "../loan/loanPeople";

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

/** The addresses that a person writes from, whichever company they are connected in. */
export async function ownAddresses(ctx: QueryCtx, userId: Id<"users">): Promise<ReadonlySet<string>> {
  const memberships = await membershipsOf(ctx, userId);
  const accounts = await Promise.all(memberships.map(({ _id }) => accountsOf(ctx, _id)));
  const user = await ctx.db.get(userId);
  return new Set([user?.email ?? "", ...accounts.flat().map(({ username }) => username)].map(wayOf));
}

/** Whether a member of this organisation writes from this address. */
export async function isColleagueAt(ctx: QueryCtx, orgId: Id<"organizations">, address: string): Promise<boolean> {
  const accounts = await ctx.db
    .query("accountConnections")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .collect();
  const users = await ctx.db
    .query("users")
    .withIndex("by_email", (q) => q.eq("email", wayOf(address)))
    .collect();
  const members = [
    ...accounts.filter(({ username }) => wayOf(username) === wayOf(address)).map((one) => ctx.db.get(one.membershipId)),
    ...users.map(({ _id }) => membershipOf(ctx, _id, orgId)),
  ];
  return (await Promise.all(members)).some((member) => member !== null && worksHere(member));
}

/** Where answers to a member's letters go. */
export async function mailAddressOf(
  ctx: QueryCtx,
  { _id, userId }: Doc<"organizationMemberships">,
): Promise<string | undefined> {
  return (await workingAccount(ctx, _id))?.username ?? (await ctx.db.get(userId))?.email;
}
