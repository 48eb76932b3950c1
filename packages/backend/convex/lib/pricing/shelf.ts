import type { RateOffer, Shelf, ShelfProduct } from "@velto/pricing/shelf";
import { getInvestorForProduct } from "@velto/pricing/utils/catalog";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

export const shelfProduct = ({ _id, ...product }: Doc<"internalProducts">): ShelfProduct => ({ ...product, id: _id });

/** The products that loan officers choose among. */
export async function productsOnShelf(ctx: QueryCtx, orgId: Id<"organizations">): Promise<ShelfProduct[]> {
  const products = await ctx.db
    .query("internalProducts")
    .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
    .collect();
  return products.filter(({ enabled, isArchived }) => enabled && !isArchived).map(shelfProduct);
}

/** What these products are made of today: investors, their newest offers, and the house's margin. */
export async function readShelf(
  ctx: QueryCtx,
  orgId: Id<"organizations">,
  products: readonly ShelfProduct[],
): Promise<Shelf> {
  const [known, marginRules] = await Promise.all([
    ctx.db
      .query("orgInvestors")
      .withIndex("by_orgId_nmlsId", (q) => q.eq("orgId", orgId))
      .collect(),
    ctx.db
      .query("marginRules")
      .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
      .collect(),
  ]);
  const investors = new Set(known.filter(({ enabled }) => enabled).map(({ nmlsId }) => nmlsId));
  const offers = new Map<string, readonly RateOffer[]>();
  const productIds = [...new Set(products.flatMap(({ investorProductIds }) => investorProductIds))];
  await Promise.all(
    [...investors].map(async (nmlsId) => {
      const sheet = await newestSheet(ctx, nmlsId);
      if (!sheet) return;
      const own = productIds.filter((id) => getInvestorForProduct(id)?.nmlsId === nmlsId);
      await Promise.all(own.map(async (id) => offers.set(id, await offersOf(ctx, sheet._id, id))));
    }),
  );
  return { investors, offers, marginRules };
}

export const newestSheet = (ctx: QueryCtx, investorNmlsId: string): Promise<Doc<"investorRateSheets"> | null> =>
  ctx.db
    .query("investorRateSheets")
    .withIndex("by_investorNmlsId", (q) => q.eq("investorNmlsId", investorNmlsId))
    .order("desc")
    .first();

async function offersOf(ctx: QueryCtx, rateSheetId: Id<"investorRateSheets">, productId: string) {
  const row = await ctx.db
    .query("investorRateSheetProducts")
    .withIndex("by_productId_rateSheetId", (q) => q.eq("productId", productId).eq("rateSheetId", rateSheetId))
    .unique();
  return row?.offers ?? [];
}
