import { internal } from "../../_generated/api";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { accountsOf } from "../connections/accounts";
import { lettersOf } from "./threads";

const AT_ONCE = 50;

/** What came from a mailbox that is disconnected goes with it, but for what belongs to a loan. Years of it, some at a time. */
export async function forgetMailbox(
  ctx: MutationCtx,
  { _id: accountId, membershipId }: Pick<Doc<"accountConnections">, "_id" | "membershipId">,
  after = `${accountId} `,
): Promise<void> {
  const letters = await ctx.db
    .query("emailMessages")
    .withIndex("by_externalId", (q) => q.gt("externalId", after).lt("externalId", `${accountId}!`))
    .take(AT_ONCE);
  for (const letter of letters) await forgetLetter(ctx, letter);
  const last = letters.at(-1)?.externalId;
  const meetings = (await accountsOf(ctx, membershipId)).length > 0 ? [] : await privateMeetings(ctx, membershipId);
  for (const { _id } of meetings) await ctx.db.delete(_id);
  if (last || meetings.length > 0)
    await ctx.scheduler.runAfter(0, internal.accountConnections.forget, {
      accountId,
      membershipId,
      after: last ?? after,
    });
}

async function forgetLetter(ctx: MutationCtx, { _id, threadId }: Doc<"emailMessages">): Promise<void> {
  const thread = await ctx.db.get(threadId);
  if (!thread || thread.loanId) return;
  await ctx.db.delete(_id);
  const latest = await lettersOf(ctx, threadId).first();
  if (latest) {
    const { timestamp, direction, from, to, message } = latest;
    return ctx.db.patch(threadId, { timestamp, latestMessage: { direction, from, to, message } });
  }
  const items = await ctx.db
    .query("inboxItems")
    .withIndex("by_threadId", (q) => q.eq("threadId", threadId))
    .collect();
  for (const item of items) await ctx.db.delete(item._id);
  await ctx.db.delete(threadId);
}

/** Those that weren't made here. */
const privateMeetings = (ctx: MutationCtx, membershipId: Doc<"accountConnections">["membershipId"]) =>
  ctx.db
    .query("calendarEvents")
    .withIndex("by_membershipId_startsAt", (q) => q.eq("membershipId", membershipId))
    .filter((q) => q.and(q.eq(q.field("loanId"), undefined), q.eq(q.field("creationRequestId"), undefined)))
    .take(AT_ONCE);
