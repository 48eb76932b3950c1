import { useQuery as useCachedQuery } from "@tanstack/react-query";
import { api } from "@velto/backend/convex/_generated/api";
import { useState } from "react";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";
import { missingPreload, useRouteArguments } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";
import { queryOptions } from "@/lib/data/query-client";
import type { LoanListArguments } from "@/app/pipeline/cache/cached-lists";
import type { LoanRow } from "./row-data";

/** Which loans a list holds, and how they are ordered. */
export type LoanListRequest = Omit<LoanListArguments, "paginationOpts">;

export interface LoanList {
  rows: LoanRow[];
  /** What the rows answer. */
  request: LoanListRequest;
  /** Other loans were asked for; these stay until the new ones are there. */
  isStale: boolean;
  isLoadingFirstPage: boolean;
  hasMore: boolean;
  /** More can be asked for now. */
  canLoadMore: boolean;
  loadMore: () => void;
}

/** Everything but the clock, which moves a list's window without making it another list. */
export function listIdentity({ nowTimestamp: _clock, ...request }: LoanListRequest): string {
  return JSON.stringify(request);
}

/** The same array as long as its rows are the same: thousands of them are grouped and laid out again for another one. */
function useSteadyRows(rows: LoanRow[]): LoanRow[] {
  const [steady, setSteady] = useState(rows);
  if (rows.length === steady.length && rows.every((row, index) => row === steady[index])) return steady;
  setSteady(rows);
  return rows;
}

/** The live rows of a loan list. Its page size is that of the route's preload. */
export function useLoanList(wanted: LoanListRequest): LoanList {
  const preloaded = useRouteArguments(api.loans.list) as LoanListArguments | undefined;
  if (!preloaded) throw missingPreload(api.loans.list);
  const pageSize = preloaded.paginationOpts.numItems;

  const [{ request, numItems }, setShown] = useState({ request: wanted, numItems: pageSize });
  useFastQuery(api.loans.list, { ...request, paginationOpts: { cursor: null, numItems } });
  const list = usePaginatedQuery(api.loans.list, request, { initialNumItems: numItems });

  const isCurrent = JSON.stringify(wanted) === JSON.stringify(request);
  const isSameList = listIdentity(wanted) === listIdentity(request);
  const next = {
    request: wanted,
    // When the clock moves on, whoever has scrolled down keeps all loans that were loaded on the way.
    numItems: isSameList ? Math.max(pageSize, list.results.length) : pageSize,
  };
  const nextPage = { ...wanted, paginationOpts: { cursor: null, numItems: next.numItems } };
  const { status } = useCachedQuery(queryOptions(api.loans.list, isCurrent ? "skip" : nextPage));
  // A failure is shown too, by the reads above.
  if (!isCurrent && status !== "pending") setShown(next);

  return {
    rows: useSteadyRows(list.results),
    request,
    isStale: !isSameList,
    isLoadingFirstPage: list.status === "LoadingFirstPage",
    hasMore: list.status === "CanLoadMore" || list.status === "LoadingMore",
    canLoadMore: list.status === "CanLoadMore",
    loadMore: () => list.loadMore(pageSize),
  };
}
