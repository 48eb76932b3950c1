import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { MemberQueryCtx } from "../functions";
import { fileByKey, fileUrl, keyInUrl, shortFileUrl } from "../files/files";

/** An address for the telephone company to fetch one of a member's own recordings from, or null when it is gone. */
export async function recordingAddress(
  ctx: QueryCtx,
  membership: Doc<"organizationMemberships">,
  publicUrl: string | undefined,
): Promise<string | null> {
  // Only files of this store are ever played: the stored address names one.
  const key = publicUrl && keyInUrl(publicUrl);
  const file = key ? await fileByKey(ctx, key) : null;
  const isOwn = file?.membershipId === membership._id && file.purpose === "voicemail";
  return isOwn ? shortFileUrl({ membership }, file.key) : null;
}

/** The address under which a member's own pages play a stored recording. */
export function playedUrl(ctx: MemberQueryCtx, publicUrl: string): string {
  const key = keyInUrl(publicUrl);
  return key ? fileUrl(ctx, key) : publicUrl;
}

/** The message that a member leaves on other people's machines: the chosen one, else the latest. */
export async function messageToLeave(
  ctx: QueryCtx,
  membershipId: Id<"organizationMemberships">,
): Promise<Doc<"outboundVoicemails"> | null> {
  const id = (await ctx.db.get(membershipId))?.outboundVoicemailId;
  const chosen = id && (await ctx.db.get(id));
  if (chosen) return chosen;
  return ctx.db
    .query("outboundVoicemails")
    .withIndex("by_membershipId", (q) => q.eq("membershipId", membershipId))
    .order("desc")
    .first();
}
