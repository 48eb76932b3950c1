import { api } from "@velto/backend/convex/_generated/api";
import { LoadMore } from "@/components/list/load-more";
import { type ListArguments, listIdentity, useLiveList } from "@/lib/data/use-live-list";
import { LoansListSkeleton } from "./loans-list-skeleton";
import { LoansTable, type LoansTableProps } from "./loans-table";

interface LoansListProps extends Pick<LoansTableProps, "groupBy" | "emptyTitle" | "emptyDescription" | "emptyAction"> {
  /** The loans to show; `groupBy` applies while it names no display. */
  request: ListArguments<typeof api.loans.list>;
}

/** A live loan list that grows as it is scrolled. */
export function LoansList({ request, groupBy, ...texts }: LoansListProps) {
  const list = useLiveList(api.loans.list, request);
  if (list.isLoadingFirstPage && list.rows.length === 0) return <LoansListSkeleton />;
  const { display } = list.args;
  const identity = listIdentity(list.args);
  return (
    <LoansTable
      // Another list begins with nothing selected, at its top.
      key={identity}
      list={identity}
      data={list.rows}
      groupBy={display?.groupBy ?? groupBy}
      serverOrdered={display !== undefined}
      searching={list.hasMore}
      selectionDisabled={list.isLoadingFirstPage}
      isStale={list.isStale}
      more={list}
      {...texts}
    >
      {list.hasMore && <LoadMore label="Loading loans" canLoad={list.canLoadMore} onLoad={list.loadMore} />}
    </LoansTable>
  );
}
