import { Skeleton } from "@velto/ui/components/block-skeleton";
import { TopBar } from "@/app/frame/top-bar/top-bar";
import { preloadable } from "@/lib/data/preloadable";

export const MeetingLoading = preloadable(function MeetingLoading() {
  return (
    <div aria-busy="true" className="flex min-h-0 flex-1 flex-col">
      <span role="status" className="sr-only">
        Loading meeting…
      </span>
      <TopBar aria-hidden="true">
        <Skeleton className="h-4 w-40" />
      </TopBar>
      <div aria-hidden="true" className="flex flex-col gap-4 p-5">
        <Skeleton className="h-4 w-4/5" />
        <Skeleton className="h-4 w-3/5" />
        <Skeleton className="h-40 w-full" />
      </div>
    </div>
  );
});
