import { literals } from "convex-helpers/validators";
import { defineTable } from "convex/server";
import { v } from "convex/values";
import { vMembershipId, vOrgId } from "./shared";

// Events and session state belong to the agent service and are kept exactly as it sends them.
export const agentTables = {
  chats: defineTable({
    orgId: vOrgId,
    membershipId: vMembershipId,
    title: v.string(),
    isPending: v.boolean(),
    pendingUserText: v.optional(v.string()),
    rynSession: v.optional(v.any()),
    /** Left out of the recent chats in the sidebar. */
    isHidden: v.optional(v.boolean()),
    startedAt: v.optional(v.number()),
    pinnedAt: v.optional(v.number()),
    /** The agent waits for its member, or has answered while no page showed the chat. */
    attention: v.optional(literals("waiting", "answered")),
  })
    .index("by_rynSession_sessionId", ["rynSession.sessionId"])
    .index("by_membershipId_isPending_startedAt", ["membershipId", "isPending", "startedAt"])
    .index("by_membershipId_pinnedAt", ["membershipId", "pinnedAt"]),

  chatEvents: defineTable({
    chatId: v.id("chats"),
    index: v.number(),
    eventId: v.optional(v.string()),
    event: v.any(),
  })
    .index("by_chatId_index", ["chatId", "index"])
    .index("by_chatId_eventId", ["chatId", "eventId"]),

  agentSessions: defineTable({
    sessionId: v.string(),
    orgId: vOrgId,
    membershipId: vMembershipId,
    // "waiting": the session waits for the member's answer, which may come after a restart.
    status: literals("idle", "running", "waiting", "cancelling"),
    context: v.any(),
    nextIndex: v.number(),
    updatedAt: v.number(),
  }).index("by_sessionId", ["sessionId"]),

  agentSessionEvents: defineTable({ sessionId: v.string(), index: v.number(), event: v.any() }).index(
    "by_sessionId_index",
    ["sessionId", "index"],
  ),
};
