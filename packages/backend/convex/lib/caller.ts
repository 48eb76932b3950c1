import { holdsRight, type Right } from "@velto/definitions/rights";
import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import { fail, NO_PERMISSION } from "./errors";
import { openSession } from "./organization/sessions";

export type Role = Doc<"organizationMemberships">["role"];

export interface Caller {
  user: Doc<"users">;
  membership: Doc<"organizationMemberships">;
  organization: Doc<"organizations">;
  role: Role;
  teamIds: Id<"teams">[];
  /** Of the sign-in. */
  sessionId: string;
}

export function hasRight(caller: Caller, right: Right): boolean {
  return holdsRight(caller.role, right);
}

export function requireRight(caller: Caller, right: Right): void {
  if (!hasRight(caller, right)) fail(NO_PERMISSION);
}

/**
 * The member behind the access token: its subject names the user, its claims the sign-in and the active organisation.
 * Nothing that a page sends can change who is asking. A token is worth no more than its sign-in: it ends with that, also
 * one that somebody has signed with copied keys.
 */
export async function findCaller(ctx: QueryCtx): Promise<Caller> {
  const identity = await ctx.auth.getUserIdentity();
  // The window of a session that has just ended may still send what waited for the line.
  if (!identity) fail("Sign in to continue.", "sessionEnded");
  const { activeOrganizationId: organizationAuthId, sessionId, subject } = identity;
  const session = typeof sessionId === "string" ? await openSession(ctx, sessionId) : null;
  if (session?.userAuthId !== subject) fail("Sign in to continue.", "sessionEnded");
  const [user, organization] = await Promise.all([
    ctx.db
      .query("users")
      .withIndex("by_authId", (q) => q.eq("authId", subject))
      .unique(),
    typeof organizationAuthId === "string"
      ? ctx.db
          .query("organizations")
          .withIndex("by_authId", (q) => q.eq("authId", organizationAuthId))
          .unique()
      : null,
  ]);
  if (!user || !organization) fail("You aren't a member of this organization.", "notMember");
  const membership = await membershipOf(ctx, user._id, organization._id);
  if (!membership || membership.isRemoved) fail("You aren't a member of this organization.", "notMember");
  const { role } = membership;
  return { user, membership, organization, role, sessionId: session.authId, teamIds: await teamIdsOf(ctx, membership) };
}

export async function teamIdsOf(ctx: QueryCtx, { _id, role }: Doc<"organizationMemberships">): Promise<Id<"teams">[]> {
  // A member who became a borrower may still be listed in a team.
  if (role === "borrower") return [];
  const teams = await ctx.db
    .query("teamMembers")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", _id))
    .collect();
  return teams.map(({ teamId }) => teamId);
}

/** All of a company's, also those who have left. */
export const membersOf = (ctx: QueryCtx, orgId: Id<"organizations">): Promise<Doc<"organizationMemberships">[]> =>
  ctx.db
    .query("organizationMemberships")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .collect();

/** In every company, also in those that they have left. */
export const membershipsOf = (ctx: QueryCtx, userId: Id<"users">): Promise<Doc<"organizationMemberships">[]> =>
  ctx.db
    .query("organizationMemberships")
    .withIndex("by_userId_orgId", (q) => q.eq("userId", userId))
    .collect();

export function membershipOf(ctx: QueryCtx, userId: Id<"users">, orgId: Id<"organizations">) {
  return ctx.db
    .query("organizationMemberships")
    .withIndex("by_userId_orgId", (q) => q.eq("userId", userId).eq("orgId", orgId))
    .unique();
}
