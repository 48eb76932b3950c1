import { v } from "convex/values";
import { messageToLeave, playedUrl } from "./lib/calls/recordings";
import { fail } from "./lib/errors";
import { deleteFile, fileByKey, keyInUrl } from "./lib/files/files";
import { memberMutation, type MemberMutationCtx, memberQuery } from "./lib/functions";
import { ownRow } from "./lib/rows";

/** The recordings that the member leaves on other people's machines. */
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

async function ownRecording(ctx: MemberMutationCtx, id: string) {
  const recording = await ownRow(ctx, "outboundVoicemails", id);
  return recording.membershipId === ctx.caller.membership._id ? recording : fail("This voicemail is a colleague's.");
}

/** Chooses the recording that is left from now on. */
export const chooseOutboundVoicemail = memberMutation({
  right: "staff",
  args: { id: v.string() },
  handler: async (ctx, { id }) => {
    const { _id: outboundVoicemailId } = await ownRecording(ctx, id);
    await ctx.db.patch(ctx.caller.membership._id, { outboundVoicemailId });
  },
});

/** When the chosen recording is deleted, the latest of the others takes its place. */
export const removeOutboundVoicemail = memberMutation({
  right: "staff",
  args: { id: v.string() },
  handler: async (ctx, { id }) => {
    const { _id, publicUrl } = await ownRecording(ctx, id);
    await ctx.db.delete(_id);
    const file = await fileByKey(ctx, keyInUrl(publicUrl) ?? "");
    if (file) await deleteFile(ctx, file);
  },
});
