import { api } from "@velto/backend/convex/_generated/api";
import { INVESTOR_DEFINITIONS } from "@velto/pricing/wholesale-lenders";
import { useQuery } from "@/lib/data/queries";

/** The investors whose products may be chosen; undefined while they load. */
export function useEnabledInvestors(): ReadonlySet<string> | undefined {
  const investors = useQuery(api.orgInvestors.listMine, {});
  return investors && new Set(investors.filter(({ enabled }) => enabled).map(({ nmlsId }) => nmlsId));
}

export const investorLogo = (nmlsId: string | undefined) => INVESTOR_DEFINITIONS.find((each) => each.nmlsId === nmlsId);
