import { playedUrl } from "./lib/calls/recordings";
import { memberQuery } from "./lib/functions";

/** Messages that the member leaves on other people's machines. */
export const listOutboundVoicemails = memberQuery({
  right: "staff",
  otherwise: [],
  args: {},
  handler: async (ctx) => {
    const recordings = await ctx.db
      .query("outboundVoicemails")
      .withIndex("by_membershipId", (q) => q.eq("membershipId", ctx.caller.membership._id))
      .collect();
    return recordings.map(({ _id, name, publicUrl }) => ({ _id, name, publicUrl: playedUrl(ctx, publicUrl) }));
  },
});
