import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { notify } from "../notifications/notify";
import { HANDED_ON, whoSeesTo } from "../organization/takeOver";

/**
 * Calls and voicemails of which somebody hadn't taken note when they left reach whoever would get them now. Tells whether
 * there are more.
 */
export async function handOnCallsOf(ctx: MutationCtx, left: Id<"organizationMemberships">): Promise<boolean> {
  const unread = await ctx.db
    .query("notificationEvents")
    .withIndex("by_membershipId_inApp_archived_readAt_lastEventAt", (q) =>
      q.eq("membershipId", left).eq("inApp", true).eq("archived", undefined).eq("readAt", undefined),
    )
    .filter((q) => q.or(q.eq(q.field("kind"), "missedCall"), q.eq(q.field("kind"), "voicemail")))
    .take(HANDED_ON);
  for (const { _id, orgId, payload, subjectId, count } of unread) {
    const call = "callId" in payload ? await ctx.db.get(payload.callId) : null;
    const loan = call?.loanId && (await ctx.db.get(call.loanId));
    const next = await whoSeesTo(ctx, { orgId, loan });
    if (!next) return false;
    await notify(ctx, { membershipIds: [next._id], payload, subjectId, count, ...(loan && { loan }) });
    await ctx.db.patch(_id, { readAt: Date.now(), updatedAt: Date.now() });
  }
  return unread.length === HANDED_ON;
}
