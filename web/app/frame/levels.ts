import { type Entry, type Level, type Screen, screen } from "@/lib/navigation/routes";

/** Sidebar, top bar, page and inspector: the first level of nearly every screen. */
export const main: Level = { component: screen(() => import("./main-layout"), "MainLayout") };

const nothing = screen(() => import("./window/empty-slot"), "EmptySlot");

/** An entry whose loading view surrounds its layouts. */
const slot =
  (loading: Level) =>
  (path: string, component: Screen = nothing, ...layouts: Level[]): Entry => ({
    path,
    component,
    layouts: [loading, ...layouts],
  });

export const sidebar = slot({ loading: screen(() => import("./sidebars/sidebar-loading"), "SidebarLoading") });
export const inspector = slot({ loading: screen(() => import("./inspector/inspector-loading"), "InspectorLoading") });
export const crumbs = slot({ loading: screen(() => import("./crumbs/crumbs-skeleton"), "CrumbsSkeleton") });

const crumbsLayout = () => import("./crumbs/crumbs-pages");

/** The trail that follows from the path. */
export const pathCrumbs: Level = { component: screen(crumbsLayout, "AppCrumbsLayout") };
