/*
 * Gathers the product lists of three investors under their keys and builds from them one lookup by
 * product id.
 */
import { NEWREZ_PRODUCTS } from "./investors/newrez/newrez-products";
import { ROCKET_PRODUCTS } from "./investors/rocket-pro/rocket-products";
import type { InvestorKey, InvestorProduct } from "./types";
import { UWM_PRODUCTS } from "./investors/uwm/uwm-products";

export interface Investor {
  readonly name: string;
  readonly nmlsId: string;
}

export const INVESTORS: Readonly<Record<InvestorKey, Investor>> = {
  newrez: { name: "NewRez", nmlsId: "3013" },
  rocket_pro: { name: "Rocket Pro TPO", nmlsId: "3030" },
  uwm: { name: "UWM", nmlsId: "3038" },
};

/** Wherever products are listed, they keep this order. */
export const INVESTOR_PRODUCTS: Readonly<Record<InvestorKey, readonly InvestorProduct[]>> = {
  newrez: NEWREZ_PRODUCTS,
  rocket_pro: ROCKET_PRODUCTS,
  uwm: UWM_PRODUCTS,
};

/**
 * Ids must be unique across investors: of two products with the same id, the map would keep the
 * later one without an error.
 */
export const INVESTOR_PRODUCTS_BY_ID: ReadonlyMap<string, InvestorProduct> = new Map(
  Object.values(INVESTOR_PRODUCTS).flatMap((products) => products.map((product) => [product.id, product] as const)),
);
