import { worksHere } from "@velto/definitions/rights";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

type Member = Doc<"organizationMemberships">;

/** How many records of a member who has left change hands in one transaction: for each the new owner is looked up. */
export const HANDED_ON = 20;

interface Matter {
  orgId: Id<"organizations">;
  /** Whose number, conversation or task it is. */
  holderId?: Id<"organizationMemberships"> | undefined;
  loan?: Doc<"newLoans"> | null | undefined;
}

/**
 * The member who takes over a call, a text, a task or an answer: its holder, else the officer of the other side's loan,
 * else an administrator. Members who have left get none.
 */
export async function whoSeesTo(ctx: QueryCtx, { orgId, holderId, loan }: Matter): Promise<Member | undefined> {
  for (const id of [holderId, loan?.assignedLoanOfficerId]) {
    const member = id && (await ctx.db.get(id));
    if (member && worksHere(member)) return member;
  }
  // Asked for each of many loans that change hands: never look through all members.
  const [admin, owner] = await Promise.all(
    (["admin", "owner"] as const).map((role) =>
      ctx.db
        .query("organizationMemberships")
        .withIndex("by_orgId_role_isRemoved", (q) => q.eq("orgId", orgId).eq("role", role).eq("isRemoved", false))
        .first(),
    ),
  );
  const isOwnerFirst = owner && (!admin || owner._creationTime < admin._creationTime);
  return (isOwnerFirst ? owner : admin) ?? undefined;
}
