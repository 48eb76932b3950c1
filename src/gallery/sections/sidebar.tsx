import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { TooltipProvider } from "@velto/ui/components/tooltip";
import { ArrowInbox16 } from "@velto/ui/components/icons/16px/arrow-inbox";
import { FocusSquare16 } from "@velto/ui/components/icons/16px/focus-square";
import { Layers16 } from "@velto/ui/components/icons/16px/layers";
import { Play16 } from "@velto/ui/components/icons/16px/play";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { SquareChecklist16 } from "@velto/ui/components/icons/16px/square-checklist";
import { Kbd } from "@velto/ui/components/kbd";
import {
  Sidebar,
  SidebarContent,
  SidebarFooter,
  SidebarGroup,
  SidebarGroupContent,
  SidebarGroupLabel,
  SidebarHeader,
  SidebarInput,
  SidebarMenu,
  SidebarMenuAction,
  SidebarMenuBadge,
  SidebarMenuButton,
  SidebarMenuItem,
  SidebarMenuSkeleton,
  SidebarMenuSub,
  SidebarProvider,
  SidebarRail,
  SidebarTrigger,
} from "@velto/ui/components/sidebar";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps } from "react";
import type { GallerySection } from "../section";

function Entries() {
  return (
    <>
      <SidebarHeader>
        <SidebarInput placeholder="Find…" aria-label="Find" />
      </SidebarHeader>
      <SidebarContent>
        <SidebarGroup>
          <SidebarGroupContent>
            <SidebarMenu>
              <SidebarMenuItem>
                <SidebarMenuButton tooltip={{ children: <InboxTip /> }}>
                  <ArrowInbox16 />
                  <span>Inbox</span>
                </SidebarMenuButton>
                <SidebarMenuBadge>4</SidebarMenuBadge>
              </SidebarMenuItem>
              <SidebarMenuItem>
                <SidebarMenuButton isActive tooltip="My Loans">
                  <FocusSquare16 />
                  <span>My Loans</span>
                </SidebarMenuButton>
                <SidebarMenuAction aria-label="Create loan">
                  <Plus />
                </SidebarMenuAction>
              </SidebarMenuItem>
              <SidebarMenuItem>
                <SidebarMenuButton>
                  <SquareChecklist16 />
                  <span>Tasks with a name that is far too long for this column</span>
                </SidebarMenuButton>
                <SidebarMenuAction showOnHover aria-label="Add task">
                  <Plus />
                </SidebarMenuAction>
              </SidebarMenuItem>
              <SidebarMenuItem>
                <SidebarMenuButton disabled>
                  <Layers16 />
                  <span>Reports</span>
                </SidebarMenuButton>
              </SidebarMenuItem>
            </SidebarMenu>
          </SidebarGroupContent>
        </SidebarGroup>
        <SidebarGroup>
          <SidebarGroupLabel>Favorites</SidebarGroupLabel>
          <SidebarMenu>
            <SidebarMenuItem>
              <SidebarMenuButton>
                <Avatar color="pink" className="size-4">
                  <AvatarFallback>DW</AvatarFallback>
                </Avatar>
                <span>Dana Whitfield</span>
              </SidebarMenuButton>
              <SidebarMenuSub>
                <SidebarMenuItem>
                  <SidebarMenuButton size="sm">
                    <span>Documents</span>
                  </SidebarMenuButton>
                </SidebarMenuItem>
              </SidebarMenuSub>
            </SidebarMenuItem>
            <SidebarMenuItem>
              <SidebarMenuSkeleton showIcon />
            </SidebarMenuItem>
            <SidebarMenuItem>
              <SidebarMenuSkeleton showIcon />
            </SidebarMenuItem>
          </SidebarMenu>
        </SidebarGroup>
      </SidebarContent>
      <SidebarFooter>
        <SidebarMenuButton variant="outline">
          <Play16 />
          <span>Start Dialer</span>
        </SidebarMenuButton>
      </SidebarFooter>
    </>
  );
}

function InboxTip() {
  return (
    <>
      Inbox <Kbd>G</Kbd> then <Kbd>I</Kbd>
    </>
  );
}

function Frame({ title, ...props }: ComponentProps<typeof Sidebar> & { title: string }) {
  return (
    <div>
      <h3 className="mb-2 font-medium">{title}</h3>
      <SidebarProvider className="relative h-130 gap-0 overflow-hidden rounded-xl border">
        <Sidebar {...props}>
          <Entries />
          <SidebarRail />
        </Sidebar>
        <div className={cn("flex-1 p-3", props.side === "right" && "-order-1")}>
          <SidebarTrigger />
        </div>
      </SidebarProvider>
    </div>
  );
}

function Sidebars() {
  return (
    <TooltipProvider>
      <div className="grid gap-6 lg:grid-cols-3">
        <Frame title="Slides out" className="border-r bg-sidebar" />
        <Frame title="Shrinks to icons" collapsible="icon" className="bg-sidebar" />
        <Frame title="Stays" collapsible="none" />
        <Frame title="Floating" variant="floating" collapsible="icon" />
        <Frame title="Inset" variant="inset" collapsible="icon" />
        <Frame title="On the right" side="right" className="border-l bg-sidebar" />
      </div>
    </TooltipProvider>
  );
}

export const section: GallerySection = { title: "Sidebar", group: "Navigation", Component: Sidebars };
