import { cn } from "@velto/ui/lib/cn";
import { type ReactNode, Suspense } from "react";
import type { Query } from "@/lib/data/query-client";
import { listIdentity, type ListArguments, type ListRow, useLiveList } from "@/lib/data/use-live-list";
import { ListBoundary } from "./list-boundary";
import { LoadMore } from "./load-more";
import { VirtualList } from "./virtual-list";

interface LiveListProps<Read extends Query> {
  /** A paged function. */
  query: Read;
  args: ListArguments<Read>;
  /** What the list holds, as in "Couldn't Show Assets". */
  name: string;
  /** Shown until the first rows are there: a skeleton of their size. */
  loading: ReactNode;
  /** Shown in place of rows. */
  empty: ReactNode;
  /** About how high a row is: only those in view are drawn. */
  rowHeight: number;
  className?: string;
  /** Draws a row. */
  children: (row: ListRow<Read>) => ReactNode;
}

/**
 * Rows that follow the backend: more come as the end comes near, old ones stay while others are on their way, and a
 * failure leaves what is around the list in place.
 */
export function LiveList<Read extends Query>({ loading, ...props }: LiveListProps<Read>) {
  return (
    <ListBoundary title={`Couldn't Show ${props.name}`} request={listIdentity(props.args)}>
      <Suspense fallback={loading}>
        <Rows {...props} loading={loading} />
      </Suspense>
    </ListBoundary>
  );
}

function Rows<Read extends Query>({
  query,
  args,
  name,
  loading,
  empty,
  rowHeight,
  className,
  children,
}: LiveListProps<Read>) {
  const list = useLiveList(query, args);
  if (list.rows.length === 0 && !list.hasMore) return list.isLoadingFirstPage ? loading : empty;
  return (
    <div
      aria-busy={list.isStale}
      className={cn("transition-opacity", list.isStale && "opacity-60 delay-150", className)}
    >
      <VirtualList
        // Another list begins at its top.
        key={listIdentity(list.args)}
        rows={list.rows}
        keyOf={(row) => (row as { _id: string })._id}
        rowHeight={rowHeight}
      >
        {children}
      </VirtualList>
      {list.hasMore && (
        <LoadMore label={`Loading ${name.toLowerCase()}`} canLoad={list.canLoadMore} onLoad={list.loadMore} />
      )}
    </div>
  );
}
