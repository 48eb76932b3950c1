import type { SheetPrices, Shelf, ShelfProduct } from "@velto/pricing/shelf";
import { getInvestorForProduct, typedAssertions } from "@velto/pricing/utils/catalog";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

export const shelfProduct = ({ _id, ...product }: Doc<"internalProducts">): ShelfProduct => ({
  ...product,
  id: _id,
  assertions: typedAssertions(product),
});

/** The products that loan officers choose among. */
export async function productsOnShelf(ctx: QueryCtx, orgId: Id<"organizations">): Promise<ShelfProduct[]> {
  const products = await ctx.db
    .query("internalProducts")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .collect();
  return products.filter(({ enabled, isArchived }) => enabled && !isArchived).map(shelfProduct);
}

/** What these products are made of today: investors, their newest prices, and the house's margin. */
export async function readShelf(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  products: readonly ShelfProduct[],
): Promise<Shelf> {
  const [known, marginRules, agreements] = await Promise.all([
    ctx.db
      .query("orgInvestors")
      .withIndex("by_orgId_nmlsId", (q) => q.eq("orgId", orgId))
      .collect(),
    ctx.db
      .query("marginRules")
      .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
      .collect(),
    ctx.db
      .query("brokerCompensations")
      .withIndex("by_orgId_investorNmlsId_isArchived", (q) => q.eq("orgId", orgId))
      .filter((q) => q.eq(q.field("isArchived"), false))
      .collect(),
  ]);
  const investors = new Set(known.filter(({ enabled }) => enabled).map(({ nmlsId }) => nmlsId));
  const prices = new Map<string, SheetPrices>();
  const productIds = [...new Set(products.flatMap(({ investorProductIds }) => investorProductIds))];
  const now = Date.now();
  await Promise.all(
    [...investors].map(async (nmlsId) => {
      const sheet = await newestSheet(ctx, nmlsId, now);
      if (!sheet || now - sheet.effectiveAt > LONGEST_USE) return;
      const own = productIds.filter((id) => getInvestorForProduct(id)?.nmlsId === nmlsId);
      await Promise.all(
        own.map(async (id) => {
          const row = await sheetProduct(ctx, sheet._id, id);
          if (row)
            prices.set(id, { adjustments: [], ...row, isBare: !sheet.hasAdjustments, effectiveAt: sheet.effectiveAt });
        }),
      );
    }),
  );
  return {
    investors,
    prices,
    marginRules,
    agreements,
  };
}

/** Prices are good for their day. Over a long weekend and until the morning after it there are no newer ones. */
const LONGEST_USE = 5 * 86_400_000;

/** The sheet in force: of those whose time has come the newest, whichever was stored last. */
export async function newestSheet(
  ctx: QueryCtx,
  investorNmlsId: string,
  at: number,
): Promise<Doc<"investorRateSheets"> | null> {
  // The range has no end at this very moment: pages that show prices would otherwise never hear of a sheet that comes
  // later.
  const sheets = ctx.db
    .query("investorRateSheets")
    .withIndex("by_investorNmlsId_effectiveAt", (q) => q.eq("investorNmlsId", investorNmlsId))
    .order("desc");
  for await (const sheet of sheets) if (sheet.effectiveAt <= at) return sheet;
  return null;
}

const sheetProduct = (ctx: QueryCtx, rateSheetId: Id<"investorRateSheets">, productId: string) =>
  ctx.db
    .query("investorRateSheetProducts")
    .withIndex("by_productId_rateSheetId", (q) => q.eq("productId", productId).eq("rateSheetId", rateSheetId))
    .unique();
