import { crumbs, inspector, main } from "@/app/frame/levels";
import { type FeatureRoutes, screen } from "@/lib/navigation/routes";

const history = () => import("./history/calls-page");

export const callRoutes: FeatureRoutes = {
  pages: [
    {
      path: "/calls",
      component: screen(history, "CallsPage"),
      layouts: [main, { component: screen(history, "CallsLayout"), loading: screen(history, "CallsLoading") }],
      selectionKey: "callId",
    },
    {
      path: "/onboard-phone-system",
      component: screen(() => import("./set-up/onboard-page"), "OnboardPhoneSystemPage"),
      layouts: [main],
    },
  ],
  inspector: [
    inspector(
      "/calls",
      screen(() => import("./inspector/calls-inspector-page"), "CallsInspectorPage"),
    ),
  ],
  crumbs: [
    crumbs(
      "/calls",
      screen(() => import("@/app/frame/crumbs/crumbs-pages"), "CrumbsCallsPage"),
    ),
  ],
};
