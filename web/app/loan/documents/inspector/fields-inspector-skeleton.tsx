import { Skeleton } from "@velto/ui/components/block-skeleton";

const ROWS = ["document", "borrower", "date", "amount", "reference"];

/** Rows as wide as a label, a value and a page number. */
export function FieldsInspectorSkeleton() {
  return (
    <section aria-busy aria-label="Loading document fields" className="flex flex-col gap-4">
      <span role="status" className="sr-only">
        Loading document fields…
      </span>
      {ROWS.map((row) => (
        <div key={row} aria-hidden className="flex items-center gap-3 px-2 motion-reduce:*:animate-none">
          <div className="flex flex-1 flex-col gap-1.5">
            <Skeleton className="h-3 w-20" />
            <Skeleton className="h-4 w-3/4" />
          </div>
          <Skeleton className="h-3 w-6" />
        </div>
      ))}
    </section>
  );
}
