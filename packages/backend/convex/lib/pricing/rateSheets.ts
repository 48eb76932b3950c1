import type { RateSheet } from "@velto/pricing/rate-sheet";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { deleteFile, fileByKey } from "../files/files";

export interface StoredSheet {
  fileName: string;
  contentType: string;
  size: number;
  storageId: Id<"_storage">;
  sheet: RateSheet;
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
