import { memberQuery } from "./lib/functions";

/** Dials are queued when they fall due, so the oldest queued one is always the next. */
export const getDialerState = memberQuery({
  right: "staff",
  otherwise: { dialerState: null, currentTask: null, nextCandidateId: null },
  args: {},
  handler: async ({ db, caller }) => {
    const membershipId = caller.membership._id;
    const dialOf = (state: "claimed" | "started") =>
      db
        .query("pendingDials")
        .withIndex("by_membershipId_state", (q) => q.eq("membershipId", membershipId).eq("state", state))
        .first();
    const [dialerState, started, claimed, next] = await Promise.all([
      db
        .query("dialerStates")
        .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
        .unique(),
      dialOf("started"),
      dialOf("claimed"),
      db
        .query("pendingDials")
        .withIndex("by_orgId_state_dueAt", (q) => q.eq("orgId", caller.organization._id).eq("state", "queued"))
        .first(),
    ]);
    const task = started ?? claimed;
    return {
      dialerState: dialerState && { enabled: dialerState.enabled },
      currentTask: task && { _id: task._id, loanId: task.loanId, startRequestId: task.startRequestId },
      nextCandidateId: next?._id ?? null,
    };
  },
});
