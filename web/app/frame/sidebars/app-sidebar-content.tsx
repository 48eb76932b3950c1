import { CalendarOne16 } from "@velto/ui/components/icons/16px/calendar-one";
import { FocusSquare16 } from "@velto/ui/components/icons/16px/focus-square";
import { Layers16 } from "@velto/ui/components/icons/16px/layers";
import { Play16 } from "@velto/ui/components/icons/16px/play";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { SquareBehindSquare16 } from "@velto/ui/components/icons/16px/square-behind-square";
import { InboxEmpty20 } from "@velto/ui/components/icons/20px/inbox-empty";
import {
  SidebarContent,
  SidebarGroup,
  SidebarMenu,
  SidebarMenuAction,
  SidebarMenuBadge,
} from "@velto/ui/components/sidebar";
import { ListTodo } from "lucide-react";
import { Suspense } from "react";
import { Finder } from "@/app/frame/finder/finder";
import { FinderPlaceholder } from "@/app/frame/finder/finder-placeholder";
import { Show } from "@/lib/rights/show";
import { openCreateLoan } from "@/app/pipeline/entry/open-create-loan";
import { TopBar } from "@/app/frame/top-bar/top-bar";
import { useSpokenCount } from "@/lib/data/use-spoken-count";
import { useInboxUnreadCount } from "./use-inbox-unread-count";
import { usePathname } from "@/lib/navigation/router-context";
import { FavoritesSidebarItem } from "./favorites-sidebar-item";
import { SidebarLink } from "./sidebar-link";
import { SidebarSection } from "./sidebar-section";
import { TeamsSidebarItem } from "./teams-sidebar-item";

export function AppSidebarContent() {
  const pathname = usePathname();
  return (
    <>
      <TopBar className="px-3">
        <Suspense fallback={<FinderPlaceholder />}>
          <Finder />
        </Suspense>
      </TopBar>
      <SidebarContent>
        <SidebarGroup>
          <SidebarMenu>
            <SidebarLink href="/inbox" label="Inbox" icon={<InboxEmpty20 />} isActive={pathname === "/inbox"}>
              <InboxCount />
            </SidebarLink>
            <SidebarLink href="/my-loans" label="My Loans" icon={<FocusSquare16 />}>
              <Show when="mayCreateLoans">
                <SidebarMenuAction aria-label="Create loan" onClick={() => openCreateLoan()}>
                  <Plus />
                </SidebarMenuAction>
              </Show>
            </SidebarLink>
            <SidebarLink href="/tasks" label="Tasks" icon={<ListTodo />} />
            <SidebarLink href="/meetings" label="Meetings" icon={<CalendarOne16 />} />
          </SidebarMenu>
        </SidebarGroup>
        <Show when="mayAdminister">
          <WorkspaceSidebarItem />
        </Show>
        <SidebarSection label="Favorites">
          <FavoritesSidebarItem />
        </SidebarSection>
        <Show when="maySeeTeams">
          <SidebarSection label="Your Teams">
            <TeamsSidebarItem />
          </SidebarSection>
        </Show>
      </SidebarContent>
    </>
  );
}

function InboxCount() {
  const count = useInboxUnreadCount();
  useSpokenCount("Inbox", count);
  if (count === 0) return null;
  return (
    <SidebarMenuBadge className="gap-1.5">
      <span className="bg-app-blue size-1.5 rounded-full" />
      {count}
    </SidebarMenuBadge>
  );
}

function WorkspaceSidebarItem() {
  return (
    <SidebarSection label="Workspace">
      <SidebarLink href="/workspace/loans" label="Loans" icon={<SquareBehindSquare16 />} />
      <SidebarLink
        href="/workspace/sequences"
        label="Sequences"
        icon={<Play16 aria-hidden className="pointer-events-none" />}
      />
      <SidebarLink href="/workspace/views" label="Views" icon={<Layers16 />} />
    </SidebarSection>
  );
}
