import { api } from "@velto/backend/convex/_generated/api";
import { type ReactNode, Suspense } from "react";
import { SidebarLoading } from "./sidebar-loading";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { AppSidebarContent } from "./app-sidebar-content";

// The members of all teams come together: a team's own are picked out where they are shown.
const PRELOADS = [queryPreload(api.teams.listMembersForMyTeams, {})];

/** The column beside every screen that has none of its own. */
export const AppSidebarLayout = preloadable(function AppSidebarLayout({ children }: { children?: ReactNode }) {
  return (
    <>
      <Suspense fallback={<SidebarLoading />}>
        <PreloadBoundary preloads={PRELOADS}>
          <AppSidebarContent />
        </PreloadBoundary>
      </Suspense>
      {children}
    </>
  );
});
