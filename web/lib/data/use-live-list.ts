import { useQuery as useCachedQuery } from "@tanstack/react-query";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { useContext, useState } from "react";
import { KeptContext } from "../navigation/kept-state";
import { type ListState, pagesOf, useListPages } from "./paginated-queries";
import { useRouteArguments } from "./preloads";
import { useFastQuery } from "./queries";
import { type Query, queryOptions } from "./query-client";
import { useSteadyRows } from "./use-steady-rows";

/** The number of rows that a list reads at a time, unless its route says otherwise. */
const PAGE_SIZE = 40;
const MANY = 200;

/** Arguments of a paged function without the page. */
export type ListArguments<Read extends Query> = Omit<FunctionArgs<Read>, "paginationOpts">;
type ListRow<Read extends Query> = FunctionReturnType<Read>["page"][number];

export interface LiveListState<Read extends Query> {
  rows: ListRow<Read>[];
  /** The arguments that the shown rows belong to. */
  args: ListArguments<Read>;
  /** Other rows were requested; the present ones stay until those have arrived. */
  isStale: boolean;
  isLoadingFirstPage: boolean;
  hasMore: boolean;
  /** More rows can be requested now. */
  canLoadMore: boolean;
  loadMore: () => void;
  /** Reads many rows at once. Thousands arrive within seconds, and the member can go on working meanwhile. */
  loadMany: () => void;
}

/** All arguments but the time, which changes which rows a list shows without making it another list. */
export function listIdentity(args: object): string {
  const { nowTimestamp: _time, nowDate: _date, ...rest } = args as Record<string, unknown>;
  return JSON.stringify(rest);
}

const isSame = (key: string, args: object) => listIdentity(JSON.parse(key) as object) === listIdentity(args);

interface LiveListOptions {
  /**
   * The number of rows to read at a time after the first page, which may be smaller: a live page is sent whole with
   * each change in it, and in some lists all changes are at the top.
   */
  pageSize?: number;
}

/**
 * The live rows of a paged function. Waits in the nearest loading view for the first rows; later ones are shown as they
 * arrive. The first page is as long as the route's preload, and so are the others without other options.
 */
export function useLiveList<Read extends Query>(
  query: Read,
  wanted: ListArguments<Read>,
  options: LiveListOptions = {},
): LiveListState<Read> {
  const preloaded = useRouteArguments(query) as { paginationOpts?: { numItems: number } } | undefined;
  const preloadSize = preloaded?.paginationOpts?.numItems ?? PAGE_SIZE;
  const { pageSize = preloadSize } = options;
  const newest = options.pageSize === undefined ? undefined : preloadSize;

  const keptAs = pagesOf(query);
  const kept = useContext(KeptContext)?.get(keptAs) as ListState | undefined;
  const [{ args, numItems }, setShown] = useState(() => ({
    args: wanted,
    // As below: the time has moved on while the member was on another screen.
    numItems: kept && kept.key !== JSON.stringify(wanted) && isSame(kept.key, wanted) ? kept.wanted : pageSize,
  }));
  const pageOf = (request: object, size: number) =>
    ({ ...request, paginationOpts: { cursor: null, numItems: newest ?? size } }) as unknown as FunctionArgs<Read>;
  const { list, firstPage } = useListPages(query, args, { initialNumItems: numItems, newest, keptAs });
  useFastQuery(query, { ...args, paginationOpts: firstPage } as unknown as FunctionArgs<Read>);

  const isCurrent = JSON.stringify(wanted) === JSON.stringify(args);
  const isSameList = listIdentity(wanted) === listIdentity(args);
  const next = {
    args: wanted,
    // When the time moves on, a member who has scrolled down keeps all rows that were loaded.
    numItems: isSameList ? Math.max(pageSize, list.results.length) : pageSize,
  };
  const { status } = useCachedQuery(queryOptions(query, isCurrent ? "skip" : pageOf(wanted, next.numItems)));
  // A failure is shown too: the reads above throw it.
  if (!isCurrent && status !== "pending") setShown(next);

  return {
    rows: useSteadyRows(list.results),
    args,
    isStale: !isSameList,
    isLoadingFirstPage: list.status === "LoadingFirstPage",
    hasMore: list.status === "CanLoadMore" || list.status === "LoadingMore",
    canLoadMore: list.status === "CanLoadMore",
    loadMore: () => list.loadMore(pageSize),
    loadMany: () => list.loadMore(MANY),
  };
}
