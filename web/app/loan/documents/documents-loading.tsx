import { Skeleton } from "@velto/ui/components/block-skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { INSPECTOR_CLASS } from "./inspector/documents-inspector";
import { FieldsInspectorSkeleton } from "./inspector/fields-inspector-skeleton";
import { PagePlaceholder } from "./viewer/viewer-states";

const TOOLS = ["size-7", "size-7", "size-7", "h-7 w-28", "size-7", "size-7", "size-7"];

/** The page before its first reads are there. */
export const DocumentsLoading = preloadable(function DocumentsLoading() {
  return (
    <section aria-busy aria-label="Loading documents" className="flex size-full min-h-0">
      <span role="status" className="sr-only">
        Loading documents…
      </span>
      <div aria-hidden className="flex min-w-0 flex-1 flex-col motion-reduce:**:animate-none">
        <div className="flex gap-2 border-b px-2 py-1.5">
          <Skeleton className="h-8 w-36" />
          <Skeleton className="h-8 w-28" />
        </div>
        <div className="flex gap-2 border-b px-2 py-1.5">
          {TOOLS.map((size, index) => (
            <Skeleton key={index} className={size} />
          ))}
        </div>
        <PagePlaceholder />
      </div>
      <div className={INSPECTOR_CLASS}>
        <div aria-hidden className="flex min-h-14 items-center gap-2.5 border-b px-4 motion-reduce:**:animate-none">
          <Skeleton className="size-4" />
          <div className="flex flex-1 flex-col gap-1.5">
            <Skeleton className="h-4 w-40" />
            <Skeleton className="h-3 w-20" />
          </div>
          <Skeleton className="size-7" />
        </div>
        <div className="flex flex-col gap-4 p-4">
          <Skeleton aria-hidden className="h-9 w-full rounded-full motion-reduce:animate-none" />
          <FieldsInspectorSkeleton />
        </div>
      </div>
    </section>
  );
});
