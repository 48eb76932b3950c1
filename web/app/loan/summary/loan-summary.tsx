import { Skeleton } from "@velto/ui/components/skeleton";
import { showWhole } from "@velto/ui/lib/show-whole";
import { type ReactNode, Suspense } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { type SummaryField, summaryItems } from "./metrics";
import { SummaryValue } from "./summary-value";

const FIELDS = Object.keys(summaryItems) as SummaryField[];

function SummaryRow({ children }: { children: (field: SummaryField) => ReactNode }) {
  return (
    // Listens for the focus that its figures receive.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <div
      role="group"
      aria-label="Loan summary"
      onFocus={showWhole}
      className="-my-1 -ms-1 hidden min-w-0 flex-1 basis-8 items-center gap-0.5 overflow-x-auto scroll-pe-4 py-1 ps-1 pe-4 [scrollbar-width:none] [mask-image:linear-gradient(to_left,transparent,black_1rem)] md:flex"
    >
      {FIELDS.map((field) => (
        <div key={field} role="group" aria-label={summaryItems[field]} className="flex shrink-0 items-center">
          {children(field)}
        </div>
      ))}
    </div>
  );
}

const placeholder = (field: SummaryField) => (
  <span className="px-2 text-xs">
    <Skeleton>{summaryItems[field]}</Skeleton>
  </span>
);

/** The loan's active scenario in one line. Each figure waits for its own data. */
export function LoanSummary({ loanKey }: { loanKey: string }) {
  return (
    <SummaryRow key={loanKey}>
      {(field) => (
        <Suspense fallback={placeholder(field)}>
          <SummaryValue field={field} loanKey={loanKey} />
        </Suspense>
      )}
    </SummaryRow>
  );
}

export const LoanSummarySkeleton = preloadable(function LoanSummarySkeleton() {
  return <SummaryRow>{placeholder}</SummaryRow>;
});
