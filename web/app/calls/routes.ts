import { crumbs, later } from "@/app/frame/levels";
import { type FeatureRoutes, screen } from "@/lib/navigation/routes";

const onlyCrumb = screen(() => import("@/app/frame/crumbs/crumbs-pages"), "CrumbsCallsPage");

export const callRoutes: FeatureRoutes = {
  pages: [{ ...later("/calls"), selectionKey: "callId" }, later("/onboard-phone-system")],
  crumbs: [crumbs("/calls", onlyCrumb)],
};
