import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { Caller } from "../caller";
import { findId } from "../rows";
import type { Item } from "./conversations";

type Thread = Doc<"emailThreads">;

export const threadRecord = (thread: Thread, { archived, markedUnread, readThrough }: Item) => ({
  ...thread,
  ...{ archived, markedUnread, readThrough },
});

/** Marked so, or somebody has written since it was read. */
export const isThreadUnread = ({ latestMessage, timestamp }: Thread, markedUnread: boolean, readThrough?: string) =>
  markedUnread || (latestMessage.direction === "inbound" && (readThrough === undefined || readThrough < timestamp));

/** A thread belongs to those who have it in their list. */
export async function findThread(
  ctx: QueryCtx & { caller: Caller },
  id: string,
): Promise<{ thread: Thread; item: Item } | null> {
  const threadId = findId(ctx, "emailThreads", id);
  if (!threadId) return null;
  const item = await ctx.db
    .query("inboxItems")
    .withIndex("by_membershipId_threadId", (q) =>
      q.eq("membershipId", ctx.caller.membership._id).eq("threadId", threadId),
    )
    .first();
  const thread = item && (await ctx.db.get(threadId));
  return thread ? { thread, item } : null;
}
