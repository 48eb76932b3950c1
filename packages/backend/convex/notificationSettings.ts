import { vNotificationChannel, vNotificationKind } from "@velto/notifications/notifications";
import { v } from "convex/values";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery, type MemberQueryCtx } from "./lib/functions";

const settingsOf = ({ db, caller }: MemberQueryCtx) =>
  db
    .query("notificationSettings")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", caller.membership._id))
    .unique();

export const get = memberQuery({
  anyRole: true,
  args: {},
  handler: async (ctx) => {
    const settings = await settingsOf(ctx);
    if (!settings) return null;
    const { inApp, email, webPush, sms } = settings;
    return { inApp, email, webPush, sms };
  },
});

export const update = memberMutation({
  anyRole: true,
  args: { channel: vNotificationChannel, kind: vNotificationKind, enabled: v.boolean() },
  handler: async (ctx, { channel, kind, enabled }) => {
    if (channel === "sms") fail("Notifications by text message aren't available yet.");
    const settings = (await settingsOf(ctx)) ?? fail("Your notification settings are missing. Sign in again.");
    await ctx.db.patch(settings._id, { [channel]: { ...settings[channel], [kind]: enabled } });
  },
});
