import { type Infer, v } from "convex/values";
import type { ActionCtx, MutationCtx } from "../../_generated/server";
import type { PublishedFile } from "../../partners/published";
import { deleteFile, fileByKey } from "../files/files";
import type { FieldsOf } from "../rows";

/** A rate sheet or guidelines, stored as they came. */
export const vKeptFile = v.object({
  fileName: v.string(),
  contentType: v.string(),
  size: v.number(),
  storageId: v.id("_storage"),
} satisfies FieldsOf<"files">);
type KeptFile = Infer<typeof vKeptFile>;

export async function keepPublished(
  { storage }: Pick<ActionCtx, "storage">,
  { bytes, ...file }: PublishedFile,
): Promise<KeptFile> {
  const storageId = await storage.store(new Blob([bytes], { type: file.contentType }));
  return { ...file, size: bytes.byteLength, storageId };
}

/** The key under which members get it. They belong to the investor, so that one is enough for all organisations. */
export async function insertPublished(
  ctx: MutationCtx,
  purpose: "rateSheet" | "guidelines",
  { fileName, contentType, size, storageId }: KeptFile,
): Promise<string> {
  const key = crypto.randomUUID();
  await ctx.db.insert("files", { fileName, contentType, size, storageId, key, purpose, state: "used" });
  return key;
}

export async function removePublished(ctx: MutationCtx, key: string | undefined): Promise<void> {
  const file = key ? await fileByKey(ctx, key) : null;
  if (file) await deleteFile(ctx, file);
}
