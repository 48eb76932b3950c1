import { formatLoanKey } from "@velto/loan/loan-key";
import { renderNotification } from "@velto/notifications/render-notification";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isMailAddress, sendMail } from "../messages/sendMail";

interface Notice {
  membershipIds: Iterable<Id<"organizationMemberships">>;
  payload: Doc<"notificationEvents">["payload"];
  /** What it is about: further notices on the same subject count up while the first one is unread. */
  subjectId?: string;
  loan?: Pick<Doc<"newLoans">, "teamIdentifier" | "loanNumber">;
}

/** Tells members, each on the channels that they have switched on for this kind. */
export async function notify(ctx: MutationCtx, { membershipIds, ...notice }: Notice): Promise<void> {
  for (const membershipId of new Set(membershipIds)) await notifyMember(ctx, membershipId, notice);
}

async function notifyMember(
  ctx: MutationCtx,
  membershipId: Id<"organizationMemberships">,
  notice: Omit<Notice, "membershipIds">,
): Promise<void> {
  const member = await ctx.db.get(membershipId);
  if (!member || member.isRemoved) return;
  const { kind } = notice.payload;
  const settings = await ctx.db
    .query("notificationSettings")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .unique();
  const notification = await keep(ctx, member, notice, settings?.inApp[kind] ?? false);
  if (settings?.email[kind]) await mail(ctx, member, notification);
}

/** Everybody has a row for it, shown in the program or not: links of the other channels lead to it. */
async function keep(
  ctx: MutationCtx,
  { _id: membershipId, orgId }: Doc<"organizationMemberships">,
  { payload, subjectId, loan }: Omit<Notice, "membershipIds">,
  inApp: boolean,
): Promise<Doc<"notificationEvents">> {
  const { kind } = payload;
  const now = Date.now();
  // Nobody can read what isn't shown: it would count up for ever.
  const unread =
    subjectId && inApp
      ? await ctx.db
          .query("notificationEvents")
          .withIndex("by_membershipId_kind_subjectId", (q) =>
            q.eq("membershipId", membershipId).eq("kind", kind).eq("subjectId", subjectId),
          )
          .order("desc")
          .filter((q) =>
            q.and(
              q.eq(q.field("readAt"), undefined),
              q.eq(q.field("archived"), undefined),
              q.eq(q.field("inApp"), true),
            ),
          )
          .first()
      : null;
  if (unread) {
    const change = { payload, count: unread.count + 1, lastEventAt: now, updatedAt: now };
    await ctx.db.patch(unread._id, change);
    return { ...unread, ...change };
  }
  const id = await ctx.db.insert("notificationEvents", {
    orgId,
    membershipId,
    kind,
    payload,
    count: 1,
    subjectId,
    inApp,
    lastEventAt: now,
    updatedAt: now,
    loanUrl: loan && `/loans/${formatLoanKey(loan)}`,
  });
  return (await ctx.db.get(id))!;
}

async function mail(
  ctx: MutationCtx,
  member: Doc<"organizationMemberships">,
  notification: Doc<"notificationEvents">,
): Promise<void> {
  const { email = "" } = (await ctx.db.get(member.userId)) ?? {};
  // The event itself must not fail for somebody's address.
  if (!isMailAddress(email)) return;
  const { _id, count } = notification;
  const { title, body } = renderNotification(notification);
  await sendMail(ctx, {
    messageId: `notification-${_id}-${count}`,
    to: email,
    subject: title,
    text: `${body}\n\nOpen Velto to see more. You choose there under Settings, Notifications, what reaches you by mail.\n`,
  });
}
