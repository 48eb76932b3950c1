import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { cutSound } from "./lib/calls/cutSound";
import { partsOf, recordedUntil } from "./lib/calls/parts";
import { fileByKey } from "./lib/files/files";
import { internalAction, internalQuery } from "./lib/functions";
import { MP3 } from "./partners/transcription";

interface Piece {
  voiceCallId: Id<"phoneCalls">;
  id: string;
  storageId: Id<"_storage">;
  contentType: string;
  from: number;
  to: number;
}

/** What each member heard of the call's recordings, as far as their own record lacks it. */
export const findMissing = internalQuery({
  args: { id: v.id("phoneCalls") },
  handler: async (ctx, { id }): Promise<Piece[]> => {
    const call = await ctx.db.get(id);
    if (!call) return [];
    const pieces: Piece[] = [];
    for (const part of await partsOf(ctx, id))
      for (const { id: recordingId, storageKey, startedAt } of call.recordings) {
        const own = `${recordingId}-${part._id}`;
        const file = await fileByKey(ctx, storageKey);
        // Without its beginning nobody knows what was said before the member came.
        if (!file?.storageId || startedAt === undefined || part.recordings.some((each) => each.id === own)) continue;
        const at = (time = startedAt) => recordedUntil(startedAt, call.pauses, time);
        const [from, to] = [at(part.connectedAt), at(part.endedAt)];
        const { storageId, contentType } = file;
        if (from < to) pieces.push({ voiceCallId: part._id, id: own, storageId, contentType, from, to });
      }
    return pieces;
  },
});

/** Gives the members who shared a call the recording of their own part. */
export const cut = internalAction({
  args: { id: v.id("phoneCalls") },
  handler: async (ctx, { id }): Promise<null> => {
    const pieces: Piece[] = await ctx.runQuery(internal.callParts.findMissing, { id });
    for (const { voiceCallId, id: own, storageId: whole, contentType, ...times } of pieces) {
      const sound = await ctx.storage.get(whole);
      const piece = sound && cutSound(new Uint8Array(await sound.arrayBuffer()), contentType === MP3, times);
      if (!piece?.length) continue;
      const storageId = await ctx.storage.store(new Blob([piece], { type: contentType }));
      const stored = { voiceCallId, id: own, kind: "recording" as const, storageId, size: piece.length, contentType };
      await ctx.runMutation(internal.telephony.recordingReady, stored);
    }
    return null;
  },
});
