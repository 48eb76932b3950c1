import { Skeleton } from "@velto/ui/components/block-skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { TemplateFrame } from "./template-frame";

const CARD = "flex w-62.5 items-start gap-3 rounded-xl border bg-card p-4";
const JOINT = "h-6 w-px bg-border";

export const TemplateDetailSkeleton = preloadable(function TemplateDetailSkeleton() {
  return (
    <section aria-busy="true" aria-label="Loading condition template" className="contents">
      <output className="sr-only">Loading condition template…</output>
      <TemplateFrame
        head={
          <>
            <Skeleton className="h-7 w-44" />
            <div className="flex w-full items-start justify-between gap-4">
              <div className="flex flex-col gap-2 py-1">
                <Skeleton className="h-5 w-56" />
                <Skeleton className="h-4 w-80" />
              </div>
              <Skeleton className="size-8" />
            </div>
          </>
        }
      >
        <div aria-hidden="true" className="flex flex-1 flex-col items-center justify-center">
          <div className={CARD}>
            <Skeleton className="size-8" />
            <Skeleton className="my-2 h-4 w-32" />
          </div>
          <div className={JOINT} />
          <div className={`${CARD} flex-col`}>
            <Skeleton className="h-4 w-28" />
            <Skeleton className="h-3.5 w-full" />
            <Skeleton className="h-3.5 w-2/3" />
          </div>
          <div className={JOINT} />
          <div className={CARD}>
            <Skeleton className="h-4 w-36" />
          </div>
        </div>
      </TemplateFrame>
    </section>
  );
});
