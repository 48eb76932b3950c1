import { Skeleton } from "@velto/ui/components/block-skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { TaskDetailSkeleton } from "./detail/task-detail-skeleton";

const ROWS = Array.from({ length: 6 }, (_, index) => index);

export const TaskListSkeleton = preloadable(function TaskListSkeleton() {
  return (
    <ul aria-busy="true" aria-label="Loading Tasks" className="flex flex-col">
      {ROWS.map((row) => (
        <li key={row} className="flex gap-2.5 px-3 py-2.5">
          <Skeleton className="size-8 shrink-0 rounded-full" />
          <div className="flex flex-1 flex-col gap-2 pt-1">
            <Skeleton className="h-3 w-32" />
            <Skeleton className="h-3 w-full" />
          </div>
        </li>
      ))}
    </ul>
  );
});

/** The shape of the screen while its first reads are on their way. */
export const TasksSkeleton = preloadable(function TasksSkeleton() {
  return (
    <div className="flex min-h-0 flex-1">
      <div className="flex w-full flex-col md:w-80 md:shrink-0 md:border-r lg:w-96">
        <div className="flex h-14 shrink-0 items-center border-b px-3">
          <Skeleton className="h-7 w-40 rounded-full" />
        </div>
        <div className="px-2 py-3">
          <TaskListSkeleton />
        </div>
      </div>
      <div className="hidden min-w-0 flex-1 md:flex">
        <TaskDetailSkeleton />
      </div>
    </div>
  );
});
