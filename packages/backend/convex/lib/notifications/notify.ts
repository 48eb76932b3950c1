import { worksHere } from "@velto/definitions/rights";
import { formatLoanKey } from "@velto/loan/loan-key";
import { ACTIVE_NOTIFICATION_KINDS, isShown } from "@velto/notifications/notifications";
import { notificationLink, renderNotification } from "@velto/notifications/render-notification";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { membershipsOf } from "../caller";
import { isMailAddress, sendMail } from "../messages/sendMail";
import { cutText } from "../text";

/** No system shows more, and push services take 4,096 bytes at most. */
const LONGEST_TITLE = 200;
const LONGEST_BODY = 600;

interface Notice {
  membershipIds: Iterable<Id<"organizationMemberships">>;
  payload: Doc<"notificationEvents">["payload"];
  /** What it is about: further notices on the same subject count up while the first one is unread. */
  subjectId?: string;
  /** How many events it tells of at once. */
  count?: number;
  loan?: Pick<Doc<"newLoans">, "teamIdentifier" | "loanNumber">;
  /** Where else it leads. */
  link?: string;
}

/**
 * A new lead may be news for hundreds of members: on a hosted deployment, telling them all in the same transaction
 * would exceed its limits.
 */
const AT_ONCE = 100;

/** Tells members, each on the channels that they have switched on for this kind. */
export async function notify(ctx: MutationCtx, { membershipIds, ...notice }: Notice): Promise<void> {
  const ids = [...new Set(membershipIds)];
  for (const membershipId of ids.slice(0, AT_ONCE)) await notifyMember(ctx, membershipId, notice);
  if (ids.length <= AT_ONCE) return;
  const { loan, ...rest } = notice;
  await ctx.scheduler.runAfter(0, internal.notificationEvents.tell, {
    ...rest,
    membershipIds: ids.slice(AT_ONCE),
    ...(loan && { loan: { teamIdentifier: loan.teamIdentifier, loanNumber: loan.loanNumber } }),
  });
}

async function notifyMember(
  ctx: MutationCtx,
  membershipId: Id<"organizationMemberships">,
  notice: Omit<Notice, "membershipIds">,
): Promise<void> {
  const member = await ctx.db.get(membershipId);
  // Notices tell of other people's loans.
  if (!member || !worksHere(member)) return;
  const { kind } = notice.payload;
  const settings = await ctx.db
    .query("notificationSettings")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .unique();
  const notification = await keep(ctx, member, notice, isShown(kind) && settings?.inApp[kind] === true);
  // Texts have no switch of their own: they are pushed while the member lets Web Push tell them of anything else.
  const isPushed =
    settings?.webPush[kind] && (isShown(kind) || ACTIVE_NOTIFICATION_KINDS.some((other) => settings.webPush[other]));
  if (isPushed) await push(ctx, member, notification);
  if (settings?.email[kind]) await mail(ctx, member, notification);
}

/** Every notice has a row, shown in the program or not: links of the other channels lead to it. */
async function keep(
  ctx: MutationCtx,
  { _id: membershipId, orgId }: Doc<"organizationMemberships">,
  { payload, subjectId, count = 1, loan, link }: Omit<Notice, "membershipIds">,
  inApp: boolean,
): Promise<Doc<"notificationEvents">> {
  const { kind } = payload;
  const now = Date.now();
  const loanUrl = loan ? linkTo(loan, { payload, subjectId, count }) : link;
  // A notice that isn't shown is never read: it would count up for ever.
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
    const change = { payload, count: unread.count + count, loanUrl, lastEventAt: now, updatedAt: now };
    await ctx.db.patch(unread._id, change);
    return { ...unread, ...change };
  }
  const id = await ctx.db.insert("notificationEvents", {
    orgId,
    membershipId,
    kind,
    payload,
    count,
    subjectId,
    inApp,
    lastEventAt: now,
    updatedAt: now,
    loanUrl,
  });
  return (await ctx.db.get(id))!;
}

/** The place in the loan that it tells of; calls have theirs in the inbox, so that their loan is what is left. */
function linkTo(loan: NonNullable<Notice["loan"]>, notification: Parameters<typeof notificationLink>[0]): string {
  const link = notificationLink(notification);
  return link.startsWith("/loans/") ? link : `/loans/${formatLoanKey(loan)}`;
}

/** To each program that the member uses, also while another company is open there. */
async function push(
  ctx: MutationCtx,
  member: Doc<"organizationMemberships">,
  notification: Doc<"notificationEvents">,
): Promise<void> {
  const memberships = (await membershipsOf(ctx, member.userId)).filter(worksHere);
  const ofEach = memberships.map(({ _id }) =>
    ctx.db
      .query("webPushSubscriptions")
      .withIndex("by_membershipId", (q) => q.eq("membershipId", _id))
      .collect(),
  );
  const subscriptions = (await Promise.all(ofEach)).flat();
  if (subscriptions.length === 0) return;
  const company = memberships.length > 1 ? await ctx.db.get(member.orgId) : null;
  const shown = { ...notification, notificationId: notification._id };
  const { title, body, tag } = renderNotification(shown);
  const message = JSON.stringify({
    title: cutText(company ? `${company.name}: ${title}` : title, LONGEST_TITLE)[0],
    body: cutText(body, LONGEST_BODY)[0],
    tag,
    url: notificationLink(shown),
    ...(company && { organizationId: company.authId }),
  });
  for (const { _id: id } of subscriptions) await ctx.scheduler.runAfter(0, internal.webPush.send, { id, message });
}

async function mail(
  ctx: MutationCtx,
  member: Doc<"organizationMemberships">,
  notification: Doc<"notificationEvents">,
): Promise<void> {
  const { email = "" } = (await ctx.db.get(member.userId)) ?? {};
  // An invalid address must not make the event itself fail.
  if (!isMailAddress(email)) return;
  const { _id, count, loanUrl } = notification;
  const { title, body } = renderNotification(notification);
  const company = await ctx.db.get(member.orgId);
  const paragraphs = [
    body,
    // Two companies may have a loan of the same number.
    ...(loanUrl?.startsWith("/loans/") ? [`Loan: ${loanUrl.split(/[/#]/)[2]}, ${company?.name}`] : []),
    "Open Velto to see more. What reaches you by mail is chosen there under Settings, Notifications.",
  ];
  await sendMail(ctx, {
    messageId: `notification-${_id}-${count}`,
    to: email,
    subject: title,
    text: `${paragraphs.join("\n\n")}\n`,
  });
}
