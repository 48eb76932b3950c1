import { memberQuery } from "./lib/functions";

export const getMine = memberQuery({
  right: "staff",
  otherwise: null,
  args: {},
  handler: async ({ db, caller }) => {
    const config = await db
      .query("ariveConfigs")
      .withIndex("by_orgId", (q) => q.eq("orgId", caller.organization._id))
      .first();
    return config && { portalUrl: config.portalUrl };
  },
});
