import { memberQuery } from "./lib/functions";

export const getUnreadCount = memberQuery({
  anyRole: true,
  args: {},
  handler: async ({ db, caller }) => {
    const unread = await db
      .query("inboxItems")
      .withIndex("by_membershipId_archived_isUnread", (q) =>
        q.eq("membershipId", caller.membership._id).eq("archived", false).eq("isUnread", true),
      )
      .collect();
    return unread.length;
  },
});
