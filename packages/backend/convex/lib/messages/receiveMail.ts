import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { recordActivity } from "../loan/activity";
import { isThreadUnread } from "./threads";

export interface ArrivedMail {
  owner: Doc<"organizationMemberships">;
  /** The owner's own address. */
  to: string;
  from: string;
  subject: string;
  message: string;
}

const topicOf = (subject: string) => subject.replace(/^(re:\s*)+/i, "").toLowerCase();

/** A letter joins the thread of its sender and subject, or begins one. */
export async function receiveMail(ctx: MutationCtx, { owner, to, from, subject, message }: ArrivedMail): Promise<void> {
  const { orgId } = owner;
  const contact = await ctx.db
    .query("contacts")
    .withIndex("by_orgId_email", (q) => q.eq("orgId", orgId).eq("email", from.toLowerCase()))
    .first();
  const person =
    contact &&
    (await ctx.db
      .query("loanPeople")
      .withIndex("by_contactId", (q) => q.eq("contactId", contact._id))
      .order("desc")
      .first());
  const timestamp = new Date().toISOString();
  const latestMessage = {
    ...{ direction: "inbound" as const, from: { name: contact?.fullName ?? "", address: from }, message },
    to: [{ name: owner.fullName, address: to }],
  };
  const items = await ctx.db
    .query("inboxItems")
    .withIndex("by_membershipId_threadId", (q) => q.eq("membershipId", owner._id).gt("threadId", undefined))
    .collect();
  const threads = await Promise.all(items.map(async (item) => ({ item, thread: await ctx.db.get(item.threadId!) })));
  const known = threads.find(
    ({ thread }) => thread && thread.contactId === contact?._id && topicOf(thread.subject) === topicOf(subject),
  );
  const threadId =
    known?.thread?._id ??
    (await ctx.db.insert("emailThreads", {
      ...{ orgId, subject, timestamp, latestMessage, contactId: contact?._id, loanId: person?.loanId },
    }));
  await ctx.db.patch(threadId, { timestamp, latestMessage });
  const messageId = await ctx.db.insert("emailMessages", { threadId, timestamp, ...latestMessage });
  const thread = (await ctx.db.get(threadId))!;
  await listThread(ctx, thread, owner, known?.item);
  const loan = thread.loanId && (await ctx.db.get(thread.loanId));
  if (!loan) return;
  await recordActivity(ctx, {
    loan,
    actor: person ? { kind: "person", personId: person._id } : { kind: "system", label: from },
    actionText: "sent an e-mail",
    event: { kind: "messaged" },
    entities: [{ kind: "email", messageId }],
  });
}

/** Puts a thread into a member's list, or on its top. */
export async function listThread(
  ctx: MutationCtx,
  thread: Doc<"emailThreads">,
  { _id: membershipId, orgId }: Pick<Doc<"organizationMemberships">, "_id" | "orgId">,
  item?: Doc<"inboxItems"> | null,
  state: { archived?: boolean; markedUnread?: boolean; readThrough?: string } = {},
): Promise<void> {
  const { from, to, message } = thread.latestMessage;
  const people = [from, ...to].flatMap(({ name, address }) => [name, address]);
  const { archived = false, markedUnread = item?.markedUnread ?? false, readThrough = item?.readThrough } = state;
  const isUnread = isThreadUnread(thread, markedUnread, readThrough);
  const entry = {
    ...{ activityAt: Date.parse(thread.timestamp), archived, markedUnread, readThrough },
    ...{ isUnread, unreadCount: isUnread ? 1 : 0 },
    searchText: [thread.subject, ...people, message].join(" ").toLowerCase(),
  };
  if (item) await ctx.db.patch(item._id, entry);
  else await ctx.db.insert("inboxItems", { ...entry, orgId, membershipId, kind: "email", threadId: thread._id });
}
