import { memberQuery } from "./lib/functions";

/** The investors that the organisation has taken up, enabled or not. */
export const listMine = memberQuery({
  right: "staff",
  otherwise: [],
  args: {},
  handler: async ({ db, caller }) => {
    const investors = await db
      .query("orgInvestors")
      .withIndex("by_orgId_nmlsId", (q) => q.eq("orgId", caller.organization._id))
      .collect();
    return investors.map(({ nmlsId, enabled }) => ({ nmlsId, enabled }));
  },
});
