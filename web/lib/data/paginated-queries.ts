import { hashKey, useQueries } from "@tanstack/react-query";
import { useConvexAuth } from "convex/react";
import { type FunctionReturnType, getFunctionName, type PaginationResult } from "convex/server";
import { useEffect } from "react";
import { useKeptState } from "../navigation/kept-state";
import { missingPreload, useRouteArguments } from "./preloads";
import { type Query, queryClient, queryOptions, restBetweenReads } from "./query-client";
import { useFastQuery } from "./queries";
import { isPlaceLost } from "./readable-error";
import { useSteadyRows } from "./use-steady-rows";

type Row<Read extends Query> = FunctionReturnType<Read>["page"][number];
type Arguments = Record<string, unknown>;
interface PageRequest extends Arguments {
  cursor: string | null;
  numItems: number;
  /** The end cursor of a page that was split off from its neighbour. */
  endCursor?: string;
  /** How often the list was started anew. It gives each new start a first page of its own. */
  id?: number;
}

interface PaginatedResult<Item> {
  isLoading: boolean;
  /** Reads one more page; does nothing unless the status is "CanLoadMore". */
  loadMore: (numItems: number) => void;
  results: Item[];
  status: "LoadingFirstPage" | "CanLoadMore" | "LoadingMore" | "Exhausted";
}

export interface ListState {
  /** Of the arguments. */
  key: string;
  cursors: PageRequest[];
  /** How many rows were asked for. */
  wanted: number;
  /** The reads of pages that were split in two. */
  parted: string[];
  /** The page that is being split, and where: its middle moves with each new row. */
  parting?: { page: string; splitCursor: string };
}

interface PageOptions {
  initialNumItems: number;
  /**
   * The size of the first page, for lists where new rows arrive one by one: a live page is sent whole with each of
   * them.
   */
  newest?: number;
}

/** A live list that grows page by page. */
export function usePaginatedQuery<Read extends Query>(
  query: Read,
  args: Arguments | "skip",
  options: PageOptions,
): PaginatedResult<Row<Read>> {
  return useListPages(query, args, options).list;
}

/** The name under which a screen keeps the pages of its list, for when the member comes back. */
export const pagesOf = (query: Query): string => `pages of ${getFunctionName(query)}`;

/** Like `usePaginatedQuery`, with the options of its first page. */
export function useListPages<Read extends Query>(
  query: Read,
  args: Arguments | "skip",
  { initialNumItems, newest = initialNumItems, keptAs }: PageOptions & { keptAs?: string },
): { list: PaginatedResult<Row<Read>>; firstPage: PageRequest } {
  const { isAuthenticated } = useConvexAuth();
  const skip = args === "skip" || !isAuthenticated;
  const queryArgs = args === "skip" ? {} : args;
  const key = JSON.stringify(queryArgs);
  const first = { cursor: null, numItems: newest };
  const start: ListState = { key, cursors: [first], wanted: initialNumItems, parted: [] };
  const [state, setState] = useKeptState(keptAs, start);
  const isCurrent = state.key === key;
  if (!isCurrent) setState(start);
  const { cursors, wanted, parted } = isCurrent && !skip ? state : start;

  const list: List = { query, args: queryArgs, key };
  const known = useKnownPages(list, cursors);
  const parting = skip ? undefined : partingPage(list, known, state.parting);
  const reads = [...known, ...(parting?.reads ?? [])].map(({ options }) => options);
  const queries = useSteadyRows<ReturnType<typeof queryOptions>>(
    skip ? known.map(() => queryOptions(query, "skip")) : reads,
  );
  const responses = useQueries({ queries });

  const error = responses.slice(0, known.length).find((response) => response.error)?.error;
  // A single page recovers from an invalid cursor by itself.
  if (error && isPlaceLost(error) && cursors.length > 1)
    setState({ ...start, cursors: [{ ...first, id: (cursors[0]!.id ?? 0) + 1 }], wanted });
  else if (error) throw error;
  const pages = responses
    .slice(0, known.length)
    .flatMap(({ data }) => (data ? [data as PaginationResult<Row<Read>>] : []));
  const results = skip ? [] : pages.flatMap((page) => page.page);
  const last = pages.at(-1);
  const canGoOn = !skip && last !== undefined && pages.length === cursors.length && !last.isDone;
  // A condition may have dropped nearly all rows of the last page.
  const isShort = canGoOn && results.length < wanted;
  const isIncomplete = parting?.isIncomplete === true || pages.length < cursors.length || isShort;
  const status =
    skip || !last ? "LoadingFirstPage" : isIncomplete ? "LoadingMore" : last.isDone ? "Exhausted" : "CanLoadMore";

  if (parting?.reads.every((part) => resultOf(part))) {
    setState({ key, cursors: parting.cursors, wanted, parted: [...parted, parting.whole.options.queryHash] });
  } else if (parting && parting.place !== state.parting) {
    setState({ key, cursors, wanted, parted, parting: parting.place });
  } else if (isShort && !parting) {
    const next = { cursor: last.continueCursor, numItems: initialNumItems };
    setState({ key, cursors: [...cursors, next], wanted, parted });
  }

  // The old pages are shown no longer, but would go on growing as long as they are live.
  useEffect(() => {
    // Other components release their reads in the same turn.
    queueMicrotask(() => {
      const cache = queryClient.getQueryCache();
      for (const hash of parted) {
        const read = cache.get(hash);
        if (read?.getObserversCount() === 0) cache.remove(read);
      }
    });
  }, [parted]);

  const loadMore = (numItems: number) => {
    if (status !== "CanLoadMore" || !last) return;
    const paginationOpts = { cursor: last.continueCursor, numItems };
    void queryClient.prefetchQuery(queryOptions(query, { ...queryArgs, paginationOpts }));
    setState({ key, cursors: [...cursors, paginationOpts], wanted: results.length + numItems, parted });
  };
  const isLoading = status === "LoadingFirstPage" || status === "LoadingMore";
  return { list: { isLoading, loadMore, results, status }, firstPage: cursors[0]! };
}

interface List {
  query: Query;
  args: Arguments;
  key: string;
}

interface PageRead {
  /** Of the list. */
  key: string;
  request: PageRequest;
  options: ReturnType<typeof queryOptions> & { queryHash: string };
}

type KnownPage = PageRead & { page: PaginationResult<unknown> | undefined };

/** Kept with their pages, because a list may have dozens and renders with each change in one of them. */
const pageReads = new WeakMap<PageRequest, PageRead>();

/** Lists whose conditions drop most of the rows that they look through. */
const wideLists = new Set<string>();

/** How the page that begins at the cursor is read. */
function readOf(list: List, page: PageRequest, cursor = page.cursor): PageRead {
  const known = pageReads.get(page);
  const read = known?.key === list.key && known.request.cursor === cursor ? known : newReadOf(list, page, cursor);
  if (wideLists.has(list.key)) restBetweenReads(read.options.queryHash);
  return read;
}

function newReadOf({ query, args, key }: List, page: PageRequest, cursor: string | null): PageRead {
  const request = cursor === page.cursor ? page : { ...page, cursor };
  const options = queryOptions(query, { ...args, paginationOpts: request });
  // While the end of the page before moves, this page keeps its old rows; rows of other arguments are never shown.
  const placeholderData = (previous: unknown, before?: { queryKey: readonly unknown[] }) =>
    sameList(before?.queryKey[2], key) ? previous : undefined;
  const read = { key, request, options: { ...options, placeholderData, queryHash: hashKey(options.queryKey) } };
  pageReads.set(page, read);
  return read;
}

const resultOf = ({ options }: PageRead) =>
  queryClient.getQueryCache().get(options.queryHash)?.state.data as PaginationResult<unknown> | undefined;

/**
 * Each page begins where the page before it ends now, which may have moved since it was first read. The name makes the
 * compiler call this function each time.
 */
function useKnownPages(list: List, cursors: PageRequest[]): KnownPage[] {
  const connected: KnownPage[] = [];
  for (const own of cursors) {
    const before = connected.at(-1)?.page;
    const read = readOf(list, own, before && !before.isDone ? before.continueCursor : own.cursor);
    connected.push({ ...read, page: resultOf(read) });
  }
  return connected;
}

/**
 * A live page keeps its end while rows are added to it, and is sent whole with each change. A page that has grown to
 * twice its size, or that the backend couldn't read at once, is split in two.
 */
function partingPage(list: List, known: KnownPage[], begun: ListState["parting"]) {
  for (const [index, whole] of known.entries()) {
    const { request, page } = whole;
    const isIncomplete = page?.pageStatus === "SplitRequired";
    if (!page?.splitCursor || !(isIncomplete || page.page.length > 2 * request.numItems)) continue;
    const { numItems } = request;
    const key = JSON.stringify(request);
    const place = begun?.page === key ? begun : { page: key, splitCursor: page.splitCursor };
    const parts: PageRequest[] = [
      { cursor: request.cursor, numItems, endCursor: place.splitCursor },
      { cursor: place.splitCursor, numItems, endCursor: page.continueCursor },
    ];
    const cursors = known.map((other) => other.request).toSpliced(index, 1, ...parts);
    if (isIncomplete) wideLists.add(list.key);
    return { whole, place, reads: parts.map((part) => readOf(list, part)), isIncomplete, cursors };
  }
  return undefined;
}

function sameList(args: unknown, key: string): boolean {
  if (typeof args !== "object" || args === null) return false;
  const { paginationOpts: _page, ...rest } = args as Arguments;
  return JSON.stringify(rest) === key;
}

/** A list whose first page the route has started to read. Waits for that page and then continues as a live list. */
export function useFastPaginatedQuery<Read extends Query>(
  query: Read,
  explicit?: Arguments,
): PaginatedResult<Row<Read>> {
  const inherited = useRouteArguments(query);
  if (!inherited) throw missingPreload(query);
  const { paginationOpts, ...args } = inherited as Arguments & { paginationOpts: PageRequest };
  const own = explicit ?? args;
  const { list, firstPage } = useListPages(query, own, {
    initialNumItems: paginationOpts.numItems,
    keptAs: pagesOf(query),
  });
  useFastQuery(query, { ...own, paginationOpts: firstPage });
  return list;
}
