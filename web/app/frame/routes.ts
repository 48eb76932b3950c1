import { api } from "@velto/backend/convex/_generated/api";
import { queryPreload } from "@/lib/data/preloads";
import { type FeatureRoutes, screen } from "@/lib/navigation/routes";
import { crumbs, inspector, pathCrumbs, sidebar } from "./levels";

export const frameRoutes: FeatureRoutes = {
  pages: [],
  sidebar: [
    sidebar("/*catchAll", undefined, {
      component: screen(() => import("./sidebars/app-sidebar-layout"), "AppSidebarLayout"),
    }),
  ],
  inspector: [inspector("/*fallback")],
  crumbs: [crumbs("/*catchAll", undefined, pathCrumbs)],
  preloads: [
    queryPreload(api.organizations.getMine, {}),
    queryPreload(api.marketingSettings.getSquareLogoUrl, {}),
    queryPreload(api.memberFavorites.listMine, {}),
    queryPreload(api.recentlyViewedLoans.listMine, {}),
    queryPreload(api.teams.getMine, {}),
    queryPreload(api.organizationMemberships.getSelf, {}),
    queryPreload(api.organizationMemberships.list, {}),
    queryPreload(api.memberPreferences.get, {}),
    queryPreload(api.productConfigs.getMine, {}),
  ],
};
