import { Skeleton } from "@velto/ui/components/block-skeleton";
import { SidebarContent, SidebarGroup } from "@velto/ui/components/sidebar";
import { TopBar } from "@/app/frame/top-bar/top-bar";
import { preloadable } from "@/lib/data/preloadable";

export const SidebarLoading = preloadable(function SidebarLoading() {
  return (
    <>
      <TopBar className="px-3">
        <Skeleton className="h-8 w-full" />
      </TopBar>
      <SidebarContent>
        <SidebarGroup className="gap-2">
          <Skeleton className="h-8 w-full" />
          <Skeleton className="h-8 w-full" />
        </SidebarGroup>
      </SidebarContent>
    </>
  );
});
