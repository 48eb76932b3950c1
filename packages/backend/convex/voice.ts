import { v } from "convex/values";
import { messageToLeave, playedUrl } from "./lib/calls/recordings";
import { fail } from "./lib/errors";
import { memberMutation, memberQuery } from "./lib/functions";
import { ownRow } from "./lib/rows";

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
    const left = await messageToLeave(ctx, ctx.caller.membership._id);
    return recordings.map(({ _id, name, publicUrl }) => ({
      _id,
      name,
      publicUrl: playedUrl(ctx, publicUrl),
      isLeft: _id === left?._id,
    }));
  },
});

/** Which of them is left from now on. */
export const chooseOutboundVoicemail = memberMutation({
  right: "staff",
  args: { id: v.string() },
  handler: async (ctx, { id }) => {
    const { _id: membershipId } = ctx.caller.membership;
    const recording = await ownRow(ctx, "outboundVoicemails", id);
    if (recording.membershipId !== membershipId) fail("This voicemail is a colleague's.");
    await ctx.db.patch(membershipId, { outboundVoicemailId: recording._id });
  },
});
