import type { SlotTables } from "../router/compose";
import { type Entry, type Level, type Screen, screen } from "../router/entries";

const nothing = screen(() => import("@/app/frame/window/empty-slot"), "EmptySlot");

/** An entry whose loading view surrounds its layouts. */
const slot =
  (loading: Level) =>
  (path: string, component: Screen = nothing, ...layouts: Level[]): Entry => ({
    path,
    component,
    layouts: [loading, ...layouts],
  });

const sidebar = slot({ loading: screen(() => import("@/app/frame/sidebars/sidebar-loading"), "SidebarLoading") });
const inspector = slot({
  loading: screen(() => import("@/app/frame/inspector/inspector-loading"), "InspectorLoading"),
});
const crumbs = slot({ loading: screen(() => import("@/app/frame/crumbs/crumbs-skeleton"), "CrumbsSkeleton") });

const appSidebar: Level = {
  component: screen(() => import("@/app/frame/sidebars/app-sidebar-layout"), "AppSidebarLayout"),
};
const settingsSidebar: Level = {
  component: screen(() => import("@/app/frame/sidebars/settings-sidebar-layout"), "SettingsSidebarLayout"),
};

const crumbsPages = () => import("@/app/frame/crumbs/crumbs-pages");
const loanViewCrumbs = screen(() => import("@/app/pipeline/views/loan-view-crumbs"), "LoanViewCrumbs");
const appCrumbs: Level = { component: screen(crumbsPages, "AppCrumbsLayout") };

/** What stands beside a screen: its sidebar, inspector and crumbs, chosen by the same path. */
export const slots: SlotTables = {
  sidebar: [
    sidebar("/*catchAll", nothing, appSidebar),
    sidebar("/settings", nothing, settingsSidebar),
    sidebar("/settings/*catchAll", nothing, settingsSidebar),
  ],
  inspector: [inspector("/*fallback")],
  crumbs: [
    crumbs("/*catchAll", nothing, appCrumbs),
    crumbs("/calls", screen(crumbsPages, "CrumbsCallsPage")),
    crumbs("/inbox", screen(crumbsPages, "CrumbsInboxPage")),
    crumbs("/meetings", screen(crumbsPages, "MeetingsCrumbsPage")),
    crumbs("/meetings/:meetingId", screen(crumbsPages, "MeetingsCrumbsPage")),
    crumbs("/messages"),
    crumbs(
      "/workspace/views",
      screen(() => import("@/app/pipeline/pages/workspace-views"), "WorkspaceViewsCrumbsPage"),
      appCrumbs,
    ),
    ...["/my-loans", "/teams/:teamId/loans", "/workspace/loans"].map((list) =>
      crumbs(`${list}/view/:viewId`, loanViewCrumbs),
    ),
    crumbs("/tasks", screen(crumbsPages, "CrumbsTasksPage")),
  ],
};
