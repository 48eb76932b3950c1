import { v } from "convex/values";
import { memberMutation, memberQuery } from "./lib/functions";
import { failGone } from "./lib/errors";
import { vMemberPreferenceFields } from "./schema/organization";

export const get = memberQuery({
  anyRole: true,
  args: {},
  handler: ({ db, caller }) =>
    db
      .query("memberPreferences")
      .withIndex("by_membershipId", (q) => q.eq("membershipId", caller.membership._id))
      .unique(),
});

export const update = memberMutation({
  anyRole: true,
  args: { id: v.id("memberPreferences"), update: v.object(vMemberPreferenceFields) },
  handler: async ({ db, caller }, { id, update: changes }) => {
    const preferences = await db.get(id);
    if (preferences?.membershipId !== caller.membership._id) failGone();
    await db.patch(id, changes);
  },
});
