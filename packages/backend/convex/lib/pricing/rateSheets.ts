import { endsBeforehand } from "@velto/pricing/publication";
import { readRateSheet } from "@velto/pricing/rate-sheet";
import { readRateWorkbook } from "@velto/pricing/rate-workbook";
import { type Infer, v } from "convex/values";
import readWorkbook from "read-excel-file/universal";
import { internal } from "../../_generated/api";
import type { Doc } from "../../_generated/dataModel";
import type { ActionCtx, MutationCtx } from "../../_generated/server";
import type { PublishedFile } from "../../partners/published";
import { pricingTables } from "../../schema/pricing";
import { insertPublished, keepPublished, removePublished, vKeptFile } from "./publishedFiles";
import { newestSheet } from "./shelf";

export const vKeptSheet = v.object({
  file: vKeptFile,
  sheet: v.object({
    investorNmlsId: v.string(),
    effectiveAt: v.number(),
    products: v.array(
      pricingTables.investorRateSheetProducts.validator.pick("productId", "offers", "adjustments", "hasWaiver"),
    ),
  }),
});
export type KeptSheet = Infer<typeof vKeptSheet>;

/** They are archives, whatever they are called. */
const isWorkbook = (bytes: ArrayBuffer): boolean => new TextDecoder().decode(bytes.slice(0, 2)) === "PK";

/** Reads a sheet and keeps its file. Prices come from nowhere else. */
export async function keepRateSheet(
  ctx: Pick<ActionCtx, "storage">,
  investorNmlsId: string,
  file: PublishedFile,
): Promise<KeptSheet> {
  const { skippedProducts, ...sheet } = isWorkbook(file.bytes)
    ? readRateWorkbook(await readWorkbook(file.bytes), investorNmlsId)
    : readRateSheet(new TextDecoder().decode(file.bytes), investorNmlsId);
  if (skippedProducts)
    console.warn(`${file.fileName}: ${skippedProducts.length} products left out: ${skippedProducts.join(", ")}`);
  return { sheet, file: await keepPublished(ctx, file) };
}

/** For questions about what a loan was quoted on. */
const KEPT_SHEETS = 5;

/**
 * Takes a sheet with all its prices at once, so that no loan is without rates in between. Gives the reason when it doesn't
 * take it.
 */
export async function storeRateSheet(ctx: MutationCtx, { sheet, file }: KeptSheet): Promise<string | undefined> {
  const { investorNmlsId, effectiveAt, products } = sheet;
  const now = Date.now();
  const inForce = await newestSheet(ctx, investorNmlsId, now);
  if (inForce && effectiveAt < inForce.effectiveAt) {
    await ctx.storage.delete(file.storageId);
    return "This sheet is older than the one in force.";
  }
  const earlier = await ctx.db
    .query("investorRateSheets")
    .withIndex("by_investorNmlsId_effectiveAt", (q) => q.eq("investorNmlsId", investorNmlsId))
    .order("desc")
    .collect();
  const storageKey = await insertPublished(ctx, "rateSheet", file);
  const rateSheetId = await ctx.db.insert("investorRateSheets", {
    investorNmlsId,
    effectiveAt,
    storageKey,
    fileName: file.fileName,
    hasAdjustments: products.some(({ adjustments }) => adjustments),
  });
  for (const product of products)
    await ctx.db.insert("investorRateSheetProducts", { ...product, investorNmlsId, rateSheetId });
  // Published again, or put in the place of one whose time hasn't come. What holds already ends none that follows.
  const replaced = earlier.filter(
    (known) =>
      known.effectiveAt === effectiveAt || (effectiveAt > now && endsBeforehand(effectiveAt, known.effectiveAt)),
  );
  // One too many with each new sheet: more at once would be too much for one transaction.
  const oldest = earlier.filter((known) => known.effectiveAt < effectiveAt).slice(KEPT_SHEETS, KEPT_SHEETS + 1);
  for (const known of [...replaced, ...oldest]) await removeSheet(ctx, known);
  if (effectiveAt > now)
    await ctx.scheduler.runAt(effectiveAt, internal.rateSheetFetching.comeIntoForce, { rateSheetId });
  return undefined;
}

async function removeSheet(ctx: MutationCtx, { _id, storageKey }: Doc<"investorRateSheets">): Promise<void> {
  const products = await ctx.db
    .query("investorRateSheetProducts")
    .withIndex("by_rateSheetId", (q) => q.eq("rateSheetId", _id))
    .collect();
  for (const product of products) await ctx.db.delete(product._id);
  await removePublished(ctx, storageKey);
  await ctx.db.delete(_id);
}
