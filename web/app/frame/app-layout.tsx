import { TooltipProvider } from "@velto/ui/components/tooltip";
import {
  Sidebar,
  SIDEBAR_COOKIE_NAME,
  SidebarContent,
  SidebarFooter,
  SidebarHeader,
  SidebarMenu,
} from "@velto/ui/components/sidebar";
import { readCookie } from "@velto/ui/lib/browser/cookies";
import "@velto/ui/lib/text/cut-text";
import { type CSSProperties, type ReactNode, Suspense } from "react";
import { AppWorkspace } from "@/app/frame/window/app-workspace";
import { BottomBar } from "@/app/frame/window/bottom-bar";
import { FullScreenLoader } from "@/app/frame/window/full-screen-loader";
import { GlobalDialog } from "@/app/frame/dialogs/global-dialog";
import { NotificationBadge } from "@/app/frame/window/notification-badge";
import { SidebarProvider } from "@/app/frame/sidebars/sidebar-provider";
import { CreateOrganizationShortcut } from "@/app/frame/dialogs/create-organization-shortcut";
import { NotificationSidebarItem } from "@/app/notifications/entry/notification-sidebar-item";
import { PushMessages } from "@/app/notifications/entry/push-messages";
import { LpaTestLoanShortcut } from "@/app/pipeline/entry/lpa-test-loan-shortcut";
import { Finder } from "@/app/frame/finder/finder";
import { Navigator } from "@/app/frame/navigator/navigator";
import { AppRailNavigation, AppRailSettingsButton } from "@/app/frame/rail/app-rail-navigation";
import { OrgDropdown } from "@/app/frame/rail/org-dropdown";
import { ProfileSidebarItem } from "@/app/frame/rail/profile-sidebar-item";
import { Outbox } from "./outbox";
import { RecentLoanTracker } from "./recent-loan-tracker";
import { MemberHabits } from "@/lib/habits/member-habits";
import { preloadable } from "@/lib/data/preloadable";
import { type Preload, PreloadBoundary } from "@/lib/data/preloads";
import { NewVoiceProvider } from "@/lib/voice/new-voice-provider";

const WIDTHS = { "--sidebar-width": "15.75rem", "--sidebar-width-icon": "3.5rem" } as CSSProperties;

interface AppLayoutProps {
  /** What the features want read with every route. */
  preloads: readonly Preload[];
  children?: ReactNode;
}

/** The frame around every screen; it stays while screens change. */
export const AppLayout = preloadable(function AppLayout({ preloads, children }: AppLayoutProps) {
  return (
    <Suspense fallback={<FullScreenLoader />}>
      <PreloadBoundary preloads={preloads}>
        <MemberHabits>
          <NotificationBadge />
          <PushMessages />
          <Suspense>
            <RecentLoanTracker />
            <Outbox />
          </Suspense>
          <NewVoiceProvider>
            <div data-slot="desktop-shell" className="bg-shell flex h-dvh flex-col overflow-clip">
              <SidebarProvider
                data-1p-ignore=""
                defaultOpen={readCookie(SIDEBAR_COOKIE_NAME) !== "false"}
                style={WIDTHS}
                className="grid min-h-0 flex-1 grid-cols-[auto_minmax(0,1fr)] grid-rows-[auto_minmax(0,1fr)] gap-0"
              >
                <TooltipProvider>
                  <Rail />
                  <div className="flex min-h-0 min-w-0 flex-col pr-2">
                    <AppWorkspace>{children}</AppWorkspace>
                    <div data-slot="app-footer" className="dark text-foreground shrink-0">
                      <Suspense>
                        <BottomBar />
                      </Suspense>
                    </div>
                  </div>
                </TooltipProvider>
                <Suspense>
                  <Finder hasField={false} />
                </Suspense>
                <Suspense>
                  <Navigator />
                </Suspense>
                <GlobalDialog />
                <CreateOrganizationShortcut />
                <Suspense>
                  <LpaTestLoanShortcut />
                </Suspense>
              </SidebarProvider>
            </div>
          </NewVoiceProvider>
        </MemberHabits>
      </PreloadBoundary>
    </Suspense>
  );
});

const Rail = preloadable(function Rail() {
  return (
    <Sidebar
      role="navigation"
      aria-label="Workspace"
      data-slot="app-rail"
      collapsible="none"
      className="dark text-foreground! w-(--sidebar-width-icon)! bg-transparent!"
    >
      <SidebarHeader className="items-center p-2">
        <Suspense>
          <OrgDropdown />
        </Suspense>
      </SidebarHeader>
      <SidebarContent className="p-2">
        <Suspense>
          <AppRailNavigation />
        </Suspense>
      </SidebarContent>
      <SidebarFooter className="p-2">
        <SidebarMenu>
          <Suspense>
            <NotificationSidebarItem />
          </Suspense>
          <Suspense>
            <AppRailSettingsButton />
          </Suspense>
          <Suspense>
            <ProfileSidebarItem />
          </Suspense>
        </SidebarMenu>
      </SidebarFooter>
    </Sidebar>
  );
});
