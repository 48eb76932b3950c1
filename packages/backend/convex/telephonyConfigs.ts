import { memberQuery } from "./lib/functions";

/** Whether the organisation's phones are set up, or being set up. */
export const get = memberQuery({
  right: "staff",
  otherwise: null,
  args: {},
  handler: async (ctx) => {
    const config = await ctx.db
      .query("telephonyConfigs")
      .withIndex("by_orgId", (q) => q.eq("orgId", ctx.caller.organization._id))
      .unique();
    const { workflowId } = config ?? {};
    const run =
      workflowId &&
      (await ctx.db
        .query("onboardingRuns")
        .withIndex("by_workflowId", (q) => q.eq("workflowId", workflowId))
        .unique());
    const needsCorrection = Boolean(run && run.pendingInput?.correction);
    const hasStopped = Boolean(run && run.status === "failed" && !needsCorrection);
    return config && { _id: config._id, workflowId, needsCorrection, hasStopped };
  },
});
