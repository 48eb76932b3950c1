import { INVESTOR_DEFINITIONS } from "@velto/pricing/wholesale-lenders";
import { Crumbs } from "@/app/frame/crumbs/crumbs";
import { preloadable } from "@/lib/data/preloadable";

/** Shows an investor's name in place of its number. */
export const InvestorCrumbs = preloadable<{ params: { nmlsId: string } }>(({ params }) => (
  <Crumbs page={INVESTOR_DEFINITIONS.find(({ nmlsId }) => nmlsId === params.nmlsId)?.title} />
));
