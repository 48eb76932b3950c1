import { Skeleton } from "@velto/ui/components/block-skeleton";
import { preloadable } from "@/lib/data/preloadable";

const ROWS = Array.from({ length: 8 }, (_, index) => index);
const WIDTHS = ["w-32", "w-40", "w-28", "w-36"];

export function InboxListSkeleton() {
  return (
    <div role="status" aria-busy="true" aria-label="Loading Conversations" className="flex flex-col">
      {ROWS.map((row) => (
        <div key={row} className="flex gap-2.5 px-3 py-2.5">
          <Skeleton className="size-8 shrink-0 rounded-full" />
          <div className="flex flex-1 flex-col gap-2 pt-1">
            <div className="flex justify-between">
              <Skeleton className={`h-3 ${WIDTHS[row % WIDTHS.length]}`} />
              <Skeleton className="h-3 w-8" />
            </div>
            <Skeleton className="h-3 w-4/5" />
          </div>
        </div>
      ))}
    </div>
  );
}

/** The shape of the screen while its first reads are on their way. */
export const InboxSkeleton = preloadable(function InboxSkeleton() {
  return (
    <div role="status" aria-busy="true" aria-label="Loading Inbox" className="flex min-h-0 flex-1">
      <div className="flex w-full flex-col gap-2 px-2 py-3 md:w-80 md:border-r lg:w-96">
        <div className="flex items-center justify-between px-3">
          <Skeleton className="h-7 w-44 rounded-full" />
          <Skeleton className="size-7 rounded-full" />
        </div>
        <Skeleton className="mx-3 my-2 h-8" />
        <InboxListSkeleton />
      </div>
      <div className="hidden flex-1 items-center justify-center md:flex">
        <Skeleton className="h-3 w-40" />
      </div>
    </div>
  );
});
