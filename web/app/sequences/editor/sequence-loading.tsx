import { Skeleton } from "@velto/ui/components/skeleton";
import { SequenceHeader } from "./sequence-canvas";

/** The frame of a sequence that is loading. */
export function SequenceLoading() {
  return (
    <div aria-busy="true" aria-label="Loading sequence" className="flex min-h-0 flex-1 flex-col" role="status">
      <SequenceHeader>
        <p className="text-lg font-semibold">
          <Skeleton>Workspace Sequence</Skeleton>
        </p>
        <p>
          <Skeleton>Sequence description</Skeleton>
        </p>
      </SequenceHeader>
      <div className="h-10 shrink-0 border-b" />
      <div className="flex min-h-0 flex-1">
        <div className="mx-auto flex w-full max-w-lg flex-col gap-6 px-5 py-6">
          {[1, 2, 3].map((day) => (
            <div key={day} className="flex flex-col gap-3.5">
              <span className="text-base">
                <Skeleton>Day 1</Skeleton>
              </span>
              <Skeleton className="h-12.5 w-full rounded-2xl" />
            </div>
          ))}
        </div>
        <aside className="w-96 shrink-0 border-s px-5 pt-3.5 max-lg:hidden">
          <h2 className="text-base font-semibold">Controls</h2>
        </aside>
      </div>
    </div>
  );
}
