import { Skeleton } from "@velto/ui/components/skeleton";
import { type ReactNode, Suspense, useEffect, useRef } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { usePathname } from "@/lib/navigation/router-context";
import { type SummaryField, summaryItems } from "./metrics";
import { SummaryValue } from "./summary-value";

const FIELDS = Object.keys(summaryItems) as SummaryField[];

/** Pages where members watch the DTI while they change what it is made of. */
const CHANGES_DTI = /\/(?:liabilities|real-estate|assets|escrow|employer)\b/;

/** Where the line is longer than its place, it begins on such pages with the DTI. */
function useDtiInSight() {
  const row = useRef<HTMLDivElement>(null);
  const isWatched = CHANGES_DTI.test(usePathname());
  useEffect(() => {
    const line = row.current!;
    if (!isWatched) {
      line.scrollLeft = 0;
      return;
    }
    const show = () => {
      const dti = line.querySelector<HTMLElement>("[data-field=dti]")!.getBoundingClientRect();
      const { left, right } = line.getBoundingClientRect();
      if (dti.right > right - FADE || dti.left < left) line.scrollLeft += dti.left - left - FADE;
    };
    const observer = new ResizeObserver(show);
    for (const part of [line, ...line.children]) observer.observe(part);
    return () => observer.disconnect();
  }, [isWatched]);
  return row;
}

/** Pixels at both ends that fade out. */
const FADE = 24;

function SummaryRow({ children }: { children: (field: SummaryField) => ReactNode }) {
  return (
    <div
      ref={useDtiInSight()}
      role="group"
      aria-label="Loan summary"
      // The focus rings of its buttons need room above and below.
      className="flex min-w-0 flex-1 items-center gap-0.5 overflow-x-auto py-1.5 scroll-px-6 scroll-fade-x [scrollbar-width:none]"
    >
      {FIELDS.map((field) => (
        <div
          key={field}
          data-field={field}
          role="group"
          aria-label={summaryItems[field]}
          className="flex shrink-0 items-center"
        >
          {children(field)}
        </div>
      ))}
    </div>
  );
}

/** As wide as most: the figures take the same lines when they come, and the page below stays where it is. */
const TYPICAL: Readonly<Record<SummaryField, string>> = {
  product: "30 Year Fixed",
  rate: "6.625 00",
  fico: "741 Classic FICO",
  ltv: "79.95% LTV",
  dti: "43.01% DTI",
  piti: "$2,426 PITI",
  loanAmount: "$386,000 Loan Amount",
  cashToClose: "$86,000 from Borrower",
};

const placeholder = (field: SummaryField) => (
  <span className="flex h-6 items-center px-2 text-xs">
    <Skeleton>{TYPICAL[field]}</Skeleton>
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
