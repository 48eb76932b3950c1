import { type Infer, v } from "convex/values";
import type { ActionCtx } from "../../_generated/server";
import { fileBlob, type ReturnedFile } from "../../partners/orderGateway";

export const vStoredFile = v.object({
  title: v.string(),
  type: v.string(),
  kind: v.optional(v.string()),
  storageId: v.id("_storage"),
  size: v.number(),
  contentType: v.string(),
});
export type StoredFile = Infer<typeof vStoredFile>;

export const storeReturnedFiles = (ctx: ActionCtx, files: readonly ReturnedFile[]): Promise<StoredFile[]> =>
  Promise.all(
    files.map(async ({ content, ...file }) => {
      const blob = fileBlob({ type: file.type, content });
      return { ...file, storageId: await ctx.storage.store(blob), size: blob.size, contentType: blob.type };
    }),
  );
