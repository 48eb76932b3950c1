import { api } from "@velto/backend/convex/_generated/api";
import { INVESTORS } from "@velto/pricing/investor-products";
import { INVESTOR_DEFINITIONS } from "@velto/pricing/wholesale-lenders";
import { LOCALE } from "@velto/utils/locale";
import { useQuery } from "@/lib/data/queries";

/** The investors whose products may be chosen; undefined while they load. */
export function useEnabledInvestors(): ReadonlySet<string> | undefined {
  const investors = useQuery(api.orgInvestors.listMine, {});
  return investors && new Set(investors.filter(({ enabled }) => enabled).map(({ nmlsId }) => nmlsId));
}

export const investorLogo = (nmlsId: string | undefined) => INVESTOR_DEFINITIONS.find((each) => each.nmlsId === nmlsId);

/** Names the investors as the Investors page does, where they are enabled. */
const withProducts = new Intl.ListFormat(LOCALE, { type: "disjunction" }).format(
  Object.values(INVESTORS).map(({ name, nmlsId }) => investorLogo(nmlsId)?.title ?? name),
);

/** Why there are no products to choose from, independent of the search text. */
export function whyNoProducts(enabled: ReadonlySet<string> | undefined): string | undefined {
  if (!enabled) return "Loading investors…";
  if (enabled.size === 0) return "Enable an investor in Settings → Investors to select products.";
  const isAnyListed = Object.values(INVESTORS).some(({ nmlsId }) => enabled.has(nmlsId));
  return isAnyListed ? undefined : `Your enabled investors have no products here. Enable ${withProducts}.`;
}
