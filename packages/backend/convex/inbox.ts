import { literals } from "convex-helpers/validators";
import { paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import { memberQuery } from "./lib/functions";
import { type Item, listedRecord } from "./lib/messages/conversations";
import { listInbox } from "./lib/messages/inboxList";
import { threadRecord } from "./lib/messages/threads";
import { unreadCountOf } from "./lib/messages/unread";
import { onePage } from "./lib/paging";

export const getUnreadCount = memberQuery({
  right: "staff",
  otherwise: 0,
  args: {},
  handler: (ctx) => unreadCountOf(ctx, ctx.caller.membership._id),
});

const entryOf = ({ _id, _creationTime, activityAt, archived, isUnread, searchText }: Item) => ({
  _id,
  _creationTime,
  activityAt,
  archived,
  isUnread,
  searchText,
});

/** Conversations and e-mail threads in one list. */
export const list = memberQuery({
  right: "staff",
  otherwise: onePage([]),
  args: {
    archived: v.optional(v.boolean()),
    kind: v.optional(literals("message", "email")),
    search: v.optional(v.string()),
    unreadOnly: v.optional(v.boolean()),
    paginationOpts: paginationOptsValidator,
  },
  handler: async (ctx, args) => {
    const result = await listInbox(ctx, args);
    const rows = await Promise.all(
      result.page.map(async (entry) => {
        const item = entryOf(entry);
        const thread = entry.threadId && (await ctx.db.get(entry.threadId));
        if (thread) return { kind: "email" as const, item, row: threadRecord(thread, entry) };
        const conversation = entry.conversationId && (await ctx.db.get(entry.conversationId));
        if (!conversation) return null;
        return { kind: "message" as const, item, row: await listedRecord(ctx, conversation, entry) };
      }),
    );
    return { ...result, page: rows.filter((row) => row !== null) };
  },
});
