import { readRateSheet } from "@velto/pricing/rate-sheet";
import { type Infer, v } from "convex/values";
import type { Doc, Id } from "../../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../../_generated/server";
import type { RateSheetFile } from "../../partners/rateSheets";
import { pricingTables } from "../../schema/pricing";
import { deleteFile, fileByKey } from "../files/files";
import type { FieldsOf } from "../rows";

const vFile = {
  fileName: v.string(),
  contentType: v.string(),
  size: v.number(),
  storageId: v.id("_storage"),
} satisfies FieldsOf<"files">;

export const vStoredSheet = v.object({
  ...vFile,
  sheet: v.object({
    investorNmlsId: v.string(),
    effectiveAt: v.number(),
    products: v.array(pricingTables.investorRateSheetProducts.validator.pick("productId", "offers")),
  }),
});
export type StoredSheet = Infer<typeof vStoredSheet>;

/** Reads a sheet and keeps its file. Offers come from nowhere else. */
export async function keepRateSheet(
  { storage }: Pick<ActionCtx, "storage">,
  investorNmlsId: string,
  { bytes, ...file }: RateSheetFile,
): Promise<StoredSheet> {
  const { skippedProducts, ...sheet } = readRateSheet(new TextDecoder().decode(bytes), investorNmlsId);
  if (skippedProducts)
    console.warn(
      `${file.fileName}: ${skippedProducts.length} unknown products left out: ${skippedProducts.join(", ")}`,
    );
  const storageId = await storage.store(new Blob([bytes], { type: file.contentType }));
  return { ...file, size: bytes.byteLength, storageId, sheet };
}

/** For questions about what a loan was quoted on. */
const KEPT_SHEETS = 5;

/** Takes a sheet with all its offers at once, so that no loan is without rates in between. */
export async function storeRateSheet(
  ctx: MutationCtx,
  { sheet, ...file }: StoredSheet,
): Promise<Id<"investorRateSheets">> {
  const { investorNmlsId, effectiveAt, products } = sheet;
  const storageKey = crypto.randomUUID();
  await ctx.db.insert("files", { ...file, key: storageKey, purpose: "rateSheet", state: "used" });
  const rateSheetId = await ctx.db.insert("investorRateSheets", {
    investorNmlsId,
    effectiveAt,
    storageKey,
    fileName: file.fileName,
  });
  for (const product of products)
    await ctx.db.insert("investorRateSheetProducts", { ...product, investorNmlsId, rateSheetId });
  const sheets = await ctx.db
    .query("investorRateSheets")
    .withIndex("by_investorNmlsId", (q) => q.eq("investorNmlsId", investorNmlsId))
    .order("desc")
    .collect();
  // One too many with each new sheet: more at once would be too much for one transaction.
  const oldest = sheets[KEPT_SHEETS + 1];
  if (oldest) await removeSheet(ctx, oldest);
  return rateSheetId;
}

async function removeSheet(ctx: MutationCtx, { _id, storageKey }: Doc<"investorRateSheets">): Promise<void> {
  const products = await ctx.db
    .query("investorRateSheetProducts")
    .withIndex("by_rateSheetId", (q) => q.eq("rateSheetId", _id))
    .collect();
  for (const product of products) await ctx.db.delete(product._id);
  const file = storageKey ? await fileByKey(ctx, storageKey) : null;
  if (file) await deleteFile(ctx, file);
  await ctx.db.delete(_id);
}
