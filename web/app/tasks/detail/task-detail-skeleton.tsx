import { Skeleton } from "@velto/ui/components/block-skeleton";
import { preloadable } from "@/lib/data/preloadable";

export const TaskDetailSkeleton = preloadable(function TaskDetailSkeleton() {
  return (
    <div role="status" aria-busy="true" aria-label="Loading Task" className="flex w-full flex-1 flex-col gap-6 p-5">
      <Skeleton className="h-4 w-40" />
      <Skeleton className="h-16 w-3/5 rounded-3xl" />
      <Skeleton className="h-11 w-2/5 self-end rounded-3xl" />
    </div>
  );
});
