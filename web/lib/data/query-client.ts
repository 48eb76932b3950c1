import { notifyManager, type Query as CachedQuery, QueryClient } from "@tanstack/react-query";
import { type FunctionArgs, type FunctionReference, type FunctionReturnType, getFunctionName } from "convex/server";
import { useSyncExternalStore } from "react";
import { convex } from "./backend-client";
import { keepKnown } from "./keep-known";
import { LiveQueries, type LiveQueryKey } from "./live-queries";

export type Query = FunctionReference<"query">;

const convexQueries = new LiveQueries(convex);

// One change updates several results: with separate timers a list would change a frame before its count.
notifyManager.setScheduler(queueMicrotask);

/**
 * Results stay fresh by their subscription, never by age, and the backend client repeats what can be repeated. It also
 * knows best whether the backend can be reached: one on the same machine needs no network.
 */
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: {
      queryFn: convexQueries.queryFn,
      retry: false,
      staleTime: Infinity,
      networkMode: "always",
      structuralSharing: keepKnown,
    },
  },
});
convexQueries.connect(queryClient);
convex.onOwnChange(convexQueries.readResting);

/** For pages that look through thousands of rows to find a few. */
export const restBetweenReads = convexQueries.restBetweenReads;

/** How long a read stays live after its screen was closed: members usually come back within minutes. */
const SCREEN_LIFETIME = 300_000;
/**
 * About what the last twenty screens have read. With more live reads, each change would take longer for members who
 * look through hundreds of loans.
 */
const MOST_UNSEEN = 300;
/** With these arguments each typed letter makes a read of its own. */
const TYPED_ARGUMENTS = ["search", "searchQuery"];
const SHORT_LIVED = [
  // The agent itself sends an open chat's text. If this read stayed live, it would bring the whole chat again with
  // every few words.
  "chats:get",
  // Each visit has its own arguments: every loan that was opened would leave a live read behind.
  "presence:list",
];
/** For reads that are never used again, or that are costly to keep live. */
const SHORT_LIFETIME = 5000;

/** Reads that no component shows, the most recently used last. */
const unseen = new Set<CachedQuery>();
const cache = queryClient.getQueryCache();
cache.subscribe(({ type, query }) => {
  if (type !== "added" && type !== "removed" && type !== "observerAdded" && type !== "observerRemoved") return;
  unseen.delete(query);
  // The read is shown again, or isn't cached any more.
  if (query.getObserversCount() > 0 || cache.get(query.queryHash) !== query) return;
  unseen.add(query);
  const [oldest] = unseen;
  if (unseen.size > MOST_UNSEEN) cache.remove(oldest!);
});

export function queryOptions<Read extends Query>(query: Read, args: FunctionArgs<Read> | "skip") {
  const queryKey: LiveQueryKey = ["convexQuery", getFunctionName(query), args];
  const isTyped = args !== "skip" && TYPED_ARGUMENTS.some((name) => Boolean((args as Record<string, unknown>)[name]));
  const gcTime = isTyped || SHORT_LIVED.includes(queryKey[1]) ? SHORT_LIFETIME : SCREEN_LIFETIME;
  return { queryKey, staleTime: Infinity, gcTime, enabled: args !== "skip" };
}

/** The cached result of a backend read, or nothing when there is none. */
export function cachedResult<Read extends Query>(
  query: Read,
  args: FunctionArgs<Read>,
): FunctionReturnType<Read> | undefined {
  return queryClient.getQueryData(queryOptions(query, args).queryKey);
}

/**
 * Fills a read with a result that another read has already brought, such as a record out of a list, so that the member
 * needn't wait for it. From then on it is live.
 */
export function showKnown<Read extends Query>(
  query: Read,
  args: FunctionArgs<Read>,
  known: FunctionReturnType<Read>,
): void {
  const { queryKey } = queryOptions(query, args);
  const state = queryClient.getQueryState(queryKey);
  if (state?.data === undefined && state?.status !== "error") queryClient.setQueryData(queryKey, known);
}

/** All cached results of a query, whatever its arguments. */
export const cachedResults = (query: Query): unknown[] =>
  queryClient.getQueriesData({ queryKey: ["convexQuery", getFunctionName(query)] }).map(([, result]) => result);

/** Called with each new result of a read, before any component renders with it. Returns a function that stops it. */
export function onResult<Read extends Query>(
  read: Read,
  listener: (result: FunctionReturnType<Read>) => void,
): () => void {
  const name = getFunctionName(read);
  return queryClient.getQueryCache().subscribe(({ type, query }) => {
    if (type !== "updated" || query.queryKey[1] !== name || query.state.data === undefined) return;
    // One change updates several results, so this waits until all of them are there.
    queueMicrotask(() => listener(query.state.data as FunctionReturnType<Read>));
  });
}

/** Changes when a failed read has recovered: everything that failed with it can be rendered again. */
export const useRecoveries = (): number => useSyncExternalStore(convexQueries.onRecovery, convexQueries.recoveries);

/** Whether a read that had a result has failed since: the member may no longer read it. */
export function isLost<Read extends Query>(query: Read, args: FunctionArgs<Read>): boolean {
  const state = queryClient.getQueryState(queryOptions(query, args).queryKey);
  return state?.status === "error" && state.dataUpdatedAt > 0;
}

/** Starts failed reads anew: the backend runs a query again only when its data changes, or when the read is new. */
export function forgetFailures(): void {
  queryClient.removeQueries({ type: "inactive", predicate: ({ state }) => state.status === "error" });
}
