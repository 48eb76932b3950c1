import type { Doc } from "./_generated/dataModel";
import { membersOf } from "./lib/caller";
import type { QueryCtx } from "./_generated/server";
import { playedUrl } from "./lib/calls/recordings";
import { memberQuery } from "./lib/functions";
import { without } from "./lib/rows";

type Membership = Doc<"organizationMemberships">;

export function memberResult(membership: Membership, user: Doc<"users"> | null) {
  return {
    ...without(membership, "inboundVoicemailUrl", "licensedStates"),
    user: {
      firstName: user?.firstName ?? "",
      lastName: user?.lastName ?? "",
      email: user?.email ?? "",
      username: user?.username ?? "",
      image: user?.image,
      authId: user?.authId,
    },
  };
}

export async function memberWithUser(ctx: QueryCtx, membership: Membership) {
  return memberResult(membership, await ctx.db.get(membership.userId));
}

/** The role has the sign-in service's prefix here: two screens compare it in that form. */
export const getSelf = memberQuery({
  anyRole: true,
  args: {},
  handler: async (ctx) => {
    const { membership, user, role } = ctx.caller;
    const { inboundVoicemailUrl } = membership;
    return {
      ...memberResult(membership, user),
      role: `org:${role}` as const,
      inboundVoicemailUrl: inboundVoicemailUrl && playedUrl(ctx, inboundVoicemailUrl),
    };
  },
});

/** All present and former members: earlier officers still stand on their loans. */
export const list = memberQuery({
  right: "staff",
  otherwise: [],
  args: {},
  handler: async (ctx) => {
    const members = await membersOf(ctx, ctx.caller.organization._id);
    return Promise.all(members.map((member) => memberWithUser(ctx, member)));
  },
});
