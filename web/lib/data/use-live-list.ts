import { useQuery as useCachedQuery } from "@tanstack/react-query";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { useContext, useState } from "react";
import { KeptContext } from "../navigation/kept-state";
import { type ListState, pagesOf, useListPages } from "./paginated-queries";
import { useRouteArguments } from "./preloads";
import { useFastQuery } from "./queries";
import { type Query, queryOptions } from "./query-client";
import { useSteadyRows } from "./use-steady-rows";

/** Rows that a list reads at a time, where its route says nothing else. */
const PAGE_SIZE = 40;
const MANY = 200;

/** Arguments of a paged function without the page. */
export type ListArguments<Read extends Query> = Omit<FunctionArgs<Read>, "paginationOpts">;
type ListRow<Read extends Query> = FunctionReturnType<Read>["page"][number];

export interface LiveListState<Read extends Query> {
  rows: ListRow<Read>[];
  /** What the rows answer. */
  args: ListArguments<Read>;
  /** Other rows were asked for; these stay until the new ones are there. */
  isStale: boolean;
  isLoadingFirstPage: boolean;
  hasMore: boolean;
  /** More can be asked for now. */
  canLoadMore: boolean;
  loadMore: () => void;
  /** For who wants all of them: thousands are there in some seconds, and each answer still comes in time. */
  loadMany: () => void;
}

/** Everything but the clock, which moves a list's window without making it another list. */
export function listIdentity(args: object): string {
  const { nowTimestamp: _time, nowDate: _date, ...rest } = args as Record<string, unknown>;
  return JSON.stringify(rest);
}

const isSame = (key: string, args: object) => listIdentity(JSON.parse(key) as object) === listIdentity(args);

interface LiveListOptions {
  /**
   * Rows read at a time after the first page, which may then be smaller: a live page is sent whole with each change in
   * it, and in some lists all changes come at the top.
   */
  pageSize?: number;
}

/**
 * The live rows of a paged function. Waits in the nearest loading view for the first ones; what is asked for later shows
 * when it is there. Its first page, and without other options each further one, is as long as the route's preload.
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
    // As below: the clock has moved on while the member was elsewhere.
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
    // When the clock moves on, whoever has scrolled down keeps all rows that were loaded on the way.
    numItems: isSameList ? Math.max(pageSize, list.results.length) : pageSize,
  };
  const { status } = useCachedQuery(queryOptions(query, isCurrent ? "skip" : pageOf(wanted, next.numItems)));
  // A failure is shown too, by the reads above.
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
