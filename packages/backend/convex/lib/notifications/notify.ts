import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { formatLoanKey } from "@velto/loan/loan-key";

interface Notice {
  membershipIds: Iterable<Id<"organizationMemberships">>;
  payload: Doc<"notificationEvents">["payload"];
  /** What it is about: further notices on the same subject count up while the first one is unread. */
  subjectId?: string;
  loan?: Pick<Doc<"newLoans">, "teamIdentifier" | "loanNumber">;
}

export async function notify(ctx: MutationCtx, { membershipIds, ...notice }: Notice): Promise<void> {
  for (const membershipId of new Set(membershipIds)) await notifyMember(ctx, membershipId, notice);
}

async function notifyMember(
  ctx: MutationCtx,
  membershipId: Id<"organizationMemberships">,
  { payload, subjectId, loan }: Omit<Notice, "membershipIds">,
): Promise<void> {
  const member = await ctx.db.get(membershipId);
  if (!member || member.isRemoved) return;
  const { kind } = payload;
  const now = Date.now();
  const unread = subjectId
    ? await ctx.db
        .query("notificationEvents")
        .withIndex("by_membershipId_kind_subjectId", (q) =>
          q.eq("membershipId", membershipId).eq("kind", kind).eq("subjectId", subjectId),
        )
        .order("desc")
        .filter((q) => q.and(q.eq(q.field("readAt"), undefined), q.eq(q.field("archived"), undefined)))
        .first()
    : null;
  if (unread) {
    await ctx.db.patch(unread._id, { payload, count: unread.count + 1, lastEventAt: now, updatedAt: now });
    return;
  }
  const settings = await ctx.db
    .query("notificationSettings")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .unique();
  await ctx.db.insert("notificationEvents", {
    orgId: member.orgId,
    membershipId,
    kind,
    payload,
    count: 1,
    subjectId,
    inApp: settings?.inApp[kind] ?? false,
    lastEventAt: now,
    updatedAt: now,
    loanUrl: loan && `/loans/${formatLoanKey(loan)}`,
  });
}
