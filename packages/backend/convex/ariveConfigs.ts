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
    // One address serves every company of a deployment that has none of its own.
    const portalUrl = config?.portalUrl ?? process.env.ARIVE_PORTAL;
    return portalUrl ? { portalUrl } : null;
  },
});
