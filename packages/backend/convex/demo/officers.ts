import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { numberOf } from "../lib/calls/numberPools";
import { insertThread, listThread } from "../lib/messages/threads";
import { talkWith } from "./inbox";
import type { Demo } from "./people";

/** The messages that the other officers' tasks quote, unread in their inboxes. */
export async function addOfficersInboxes(ctx: MutationCtx, { members, now }: Demo): Promise<void> {
  for (const [name, owner] of members) {
    if (name === "nora") continue;
    const tasks = await ctx.db
      .query("tasks")
      .withIndex("by_assigneeId_status_updatedAt", (q) => q.eq("assigneeId", owner._id).eq("status", "open"))
      .collect();
    for (const task of tasks) await addAnswer(ctx, owner, task, now);
  }
}

async function addAnswer(
  ctx: MutationCtx,
  owner: Doc<"organizationMemberships">,
  { _id, contactId, loanId }: Doc<"tasks">,
  now: number,
): Promise<void> {
  const contact = contactId && (await ctx.db.get(contactId));
  const said = await ctx.db
    .query("taskMessages")
    .withIndex("by_taskId_timestamp", (q) => q.eq("taskId", _id))
    .collect();
  const last = said.at(-1);
  if (!contact || !last) return;
  if (last.medium === "sms") {
    const number = (await numberOf(ctx, owner._id))?.number;
    if (!number || !contact.phone) return;
    const lines = said.map(({ direction, text }) => [direction === "inbound" ? "borrower" : "officer", text] as const);
    await talkWith(ctx, { owner, number, now }, contact.phone, { lines, ago: now - last.timestamp, unread: 1 }, loanId);
    return;
  }
  const user = await ctx.db.get(owner.userId);
  const own = { name: owner.fullName, address: user?.email ?? "" };
  const theirs = { name: contact.fullName ?? "", address: contact.email ?? "" };
  const letters = said.map(({ direction, text, timestamp }) => ({
    direction,
    from: direction === "inbound" ? theirs : own,
    to: [direction === "inbound" ? own : theirs],
    message: text,
    timestamp: new Date(timestamp).toISOString(),
  }));
  const { timestamp, ...latestMessage } = letters.at(-1)!;
  const subject = last.subject ?? "";
  const thread = { orgId: owner.orgId, subject, timestamp, latestMessage, contactId, loanId };
  const threadId = await insertThread(ctx, thread);
  for (const letter of letters) await ctx.db.insert("emailMessages", { threadId, ...letter });
  await listThread(ctx, (await ctx.db.get(threadId))!, owner);
}
