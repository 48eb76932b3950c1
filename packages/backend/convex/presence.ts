import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { fail, NO_PERMISSION } from "./lib/errors";
import { internalMutation, memberMutation, memberQuery, openMutation } from "./lib/functions";
import { loanById } from "./lib/loan/loanAccess";

/** Two missed beats and a little: a window that was killed doesn't sign off. */
const LONGEST_SILENCE_MS = 25_000;

/** Says that the member has the loan open in one more window, or still has. */
export const heartbeat = memberMutation({
  right: "staff",
  args: { roomId: v.string(), userId: v.string(), sessionId: v.string(), interval: v.number() },
  handler: async (ctx, { roomId, userId, sessionId }) => {
    const membershipId = ctx.caller.membership._id;
    if (userId !== membershipId) fail(NO_PERMISSION);
    const loan = await loanById(ctx, roomId);
    const sessions = await ctx.db
      .query("presenceSessions")
      .withIndex("by_roomId", (q) => q.eq("roomId", loan._id))
      .collect();
    const own = sessions.find((session) => session.sessionId === sessionId && session.membershipId === membershipId);
    // All members on the same loan share one room.
    const roomToken = sessions[0]?.roomToken ?? crypto.randomUUID();
    const sessionToken = own?.sessionToken ?? crypto.randomUUID();
    // After a restore from a backup, the sessions of that time have no job that ends them.
    for (const { _id, lastBeatAt } of sessions)
      if (_id !== own?._id && Date.now() - lastBeatAt > 2 * LONGEST_SILENCE_MS) await ctx.db.delete(_id);
    if (own) await ctx.scheduler.cancel(own.expiryJobId);
    const expiryJobId = await ctx.scheduler.runAfter(LONGEST_SILENCE_MS, internal.presence.expire, { sessionToken });
    const beat = { lastBeatAt: Date.now(), expiryJobId };
    if (own) await ctx.db.patch(own._id, beat);
    else
      await ctx.db.insert("presenceSessions", {
        roomId: loan._id,
        membershipId,
        sessionId,
        sessionToken,
        roomToken,
        ...beat,
      });
    return { roomToken, sessionToken };
  },
});

interface Present {
  userId: string;
  name?: string;
  image?: string;
}

/** Each member once, however many windows they have open. */
export const list = memberQuery({
  right: "staff",
  args: { roomToken: v.string() },
  handler: async (ctx, { roomToken }): Promise<Present[]> => {
    const sessions = await ctx.db
      .query("presenceSessions")
      .withIndex("by_roomToken", (q) => q.eq("roomToken", roomToken))
      .collect();
    const [first] = sessions;
    if (!first) return [];
    await loanById(ctx, first.roomId);
    const members = new Set(sessions.map(({ membershipId }) => membershipId));
    return Promise.all(
      [...members].map(async (userId) => {
        const membership = await ctx.db.get(userId);
        const user = membership && (await ctx.db.get(membership.userId));
        if (!user) return { userId };
        return { userId, name: `${user.firstName} ${user.lastName}`.trim(), image: user.image };
      }),
    );
  },
});

/** Sent while a window closes, when there is no time to get a fresh access token. */
export const disconnect = openMutation({
  proof: "sessionToken",
  args: { sessionToken: v.string() },
  handler: async (ctx, { sessionToken }) => {
    const session = await ctx.db
      .query("presenceSessions")
      .withIndex("by_sessionToken", (q) => q.eq("sessionToken", sessionToken))
      .unique();
    if (!session) return null;
    await ctx.scheduler.cancel(session.expiryJobId);
    await ctx.db.delete(session._id);
    return null;
  },
});

export const expire = internalMutation({
  args: { sessionToken: v.string() },
  handler: async ({ db }, { sessionToken }) => {
    const session: Doc<"presenceSessions"> | null = await db
      .query("presenceSessions")
      .withIndex("by_sessionToken", (q) => q.eq("sessionToken", sessionToken))
      .unique();
    if (session) await db.delete(session._id);
  },
});
