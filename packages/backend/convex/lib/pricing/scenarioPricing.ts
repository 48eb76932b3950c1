import type { InternalProductPricing } from "@velto/pricing/internal-products";
import { marketOf, priceProduct } from "@velto/pricing/price-products";
import type { PricingRequest, ShelfProduct } from "@velto/pricing/shelf";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { SourceOfScenario } from "./scenarioSource";
import { readShelf, shelfProduct } from "./shelf";

const USUAL_PERIOD_DAYS = 30;

export const pricingPeriodOf = ({ pricing }: Pick<Doc<"loanScenarios">, "pricing">): number =>
  pricing?.pricingPeriodDays ?? USUAL_PERIOD_DAYS;

export async function pricingRequest(
  ctx: QueryCtx,
  source: SourceOfScenario,
  products: readonly ShelfProduct[],
): Promise<PricingRequest> {
  const { scenario, stated, loanType: own } = source;
  const [shelf, loan] = await Promise.all([readShelf(ctx, scenario.orgId, products), ctx.db.get(scenario.loanId)]);
  return {
    source: { ...source, scenario: stated },
    own,
    ...(source.product && { chosenId: source.product._id }),
    periodDays: pricingPeriodOf(scenario),
    teamIdentifier: loan?.teamIdentifier ?? "",
    shelf,
  };
}

/** The rates of the scenario's own product. */
export async function scenarioMarket(ctx: QueryCtx, source: SourceOfScenario): Promise<InternalProductPricing> {
  if (!source.product)
    return { rates: [], missingFields: [], status: "unavailable", unavailableReasons: ["Choose a product."] };
  const product = shelfProduct(source.product);
  return marketOf(priceProduct(await pricingRequest(ctx, source, [product]), product));
}
