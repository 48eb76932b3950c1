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
    return config && { _id: config._id, workflowId: config.workflowId };
  },
});
