import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { fileByKey, shortFileUrl } from "../files/files";

/** An address for the telephone company to fetch one of a member's own recordings from, or null when it is gone. */
export async function recordingAddress(
  ctx: QueryCtx,
  membership: Doc<"organizationMemberships">,
  publicUrl: string | undefined,
): Promise<string | null> {
  // Only files of this store are ever played: the stored address names one.
  const key = publicUrl && new URL(publicUrl).pathname.split("/").at(-1);
  const file = key ? await fileByKey(ctx, key) : null;
  const isOwn = file?.membershipId === membership._id && file.purpose === "voicemail";
  return isOwn ? shortFileUrl({ membership }, file.key) : null;
}
