import { Loader } from "@velto/ui/components/loader";
import { useEffect, useRef } from "react";
import { LoansListSkeleton } from "./loans-list-skeleton";
import { LoansTable, type LoansTableProps } from "./loans-table";
import { type LoanListRequest, listIdentity, useLoanList } from "./use-loan-list";

interface LoansListProps extends Pick<LoansTableProps, "groupBy" | "emptyTitle" | "emptyDescription"> {
  /** The loans to show; `groupBy` applies while it names no display. */
  request: LoanListRequest;
}

/** A live loan list that grows as it is scrolled. */
export function LoansList({ request, groupBy, ...texts }: LoansListProps) {
  const list = useLoanList(request);
  if (list.isLoadingFirstPage && list.rows.length === 0) return <LoansListSkeleton />;
  const { display } = list.request;
  return (
    <LoansTable
      // Another list begins with nothing selected, at its top.
      key={listIdentity(list.request)}
      data={list.rows}
      groupBy={display?.groupBy ?? groupBy}
      serverOrdered={display !== undefined}
      searching={list.hasMore}
      selectionDisabled={list.isLoadingFirstPage}
      isStale={list.isStale}
      {...texts}
    >
      {list.hasMore && <LoadMoreLoans canLoad={list.canLoadMore} onLoad={list.loadMore} />}
    </LoansTable>
  );
}

/** Asks for more loans as soon as the end of the list comes near. */
function LoadMoreLoans({ canLoad, onLoad }: { canLoad: boolean; onLoad: () => void }) {
  const end = useRef<HTMLOutputElement>(null);
  const load = useRef(onLoad);
  useEffect(() => {
    load.current = onLoad;
  });
  // A new observer after each page: loans that went into a closed group leave the end in view, and only a change of
  // that would be reported.
  useEffect(() => {
    if (!canLoad) return;
    const root = end.current!.closest("[data-slot=scroll-area-viewport]");
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some((entry) => entry.isIntersecting)) load.current();
      },
      { root, rootMargin: "0px 0px 300px" },
    );
    observer.observe(end.current!);
    return () => observer.disconnect();
  }, [canLoad]);
  return (
    // Out of view its animation would keep the whole window busy.
    <output
      ref={end}
      aria-label="Loading loans"
      className="flex h-11 items-center justify-center text-muted-foreground [content-visibility:auto]"
    >
      <Loader aria-hidden="true" />
    </output>
  );
}
