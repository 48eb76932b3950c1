import { notifyManager, type Query as CachedQuery, QueryClient } from "@tanstack/react-query";
import { type FunctionArgs, type FunctionReference, type FunctionReturnType, getFunctionName } from "convex/server";
import { useSyncExternalStore } from "react";
import { convex } from "./backend-client";
import { keepKnown } from "./keep-known";
import { LiveQueries, type LiveQueryKey } from "./live-queries";

export type Query = FunctionReference<"query">;

const convexQueries = new LiveQueries(convex);

// One change reaches several results: in timers of their own, a list would show it a frame before its count.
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

/** How long a read stays live when nobody shows it: the way back to a screen is a matter of minutes. */
const SCREEN_LIFETIME = 300_000;
/** About what the last twenty screens have read. Whoever looks through hundreds of loans would wait longer for each change. */
const MOST_UNSEEN = 300;
/** Each letter of a search is a read of its own. */
const TYPED_ARGUMENTS = ["search", "searchQuery"];
const SHORT_LIVED = [
  // An open chat hears from the agent itself. Live, its read would bring the whole chat again with every few words.
  "chats:get",
  // An empty room gets another name with each visit: kept, one read more would be live for each loan that was seen.
  "presence:list",
];
/** For reads that nobody comes back to, or that are costly to keep live. */
const SHORT_LIFETIME = 5000;

/** Reads that nobody shows, the last seen at the end. */
const unseen = new Set<CachedQuery>();
const cache = queryClient.getQueryCache();
cache.subscribe(({ type, query }) => {
  if (type !== "added" && type !== "removed" && type !== "observerAdded" && type !== "observerRemoved") return;
  unseen.delete(query);
  // Screens may let go of a read that was forgotten before.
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

/** The cached result of a backend read, or nothing when it isn't there. */
export function cachedResult<Read extends Query>(
  query: Read,
  args: FunctionArgs<Read>,
): FunctionReturnType<Read> | undefined {
  return queryClient.getQueryData(queryOptions(query, args).queryKey);
}

/**
 * Gives a read the result that another one has brought already, as a list has its records: whoever opens one needn't wait
 * for the line. It is live from then on.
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

/** All that is cached of a backend read, whatever its arguments. */
export const cachedResults = (query: Query): unknown[] =>
  queryClient.getQueriesData({ queryKey: ["convexQuery", getFunctionName(query)] }).map(([, result]) => result);

/** Hears of each new result of a read, before any screen is drawn with it. Gives the way to end it. */
export function onResult<Read extends Query>(
  read: Read,
  listener: (result: FunctionReturnType<Read>) => void,
): () => void {
  const name = getFunctionName(read);
  return queryClient.getQueryCache().subscribe(({ type, query }) => {
    if (type !== "updated" || query.queryKey[1] !== name || query.state.data === undefined) return;
    // One change reaches several results, which belong together.
    queueMicrotask(() => listener(query.state.data as FunctionReturnType<Read>));
  });
}

/** Changes when a failed read has come back by itself: what has failed with it can be drawn again. */
export const useRecoveries = (): number => useSyncExternalStore(convexQueries.onRecovery, convexQueries.recoveries);

/** Whether a read has failed that had a result before: the member may read it no longer. */
export function isLost<Read extends Query>(query: Read, args: FunctionArgs<Read>): boolean {
  const state = queryClient.getQueryState(queryOptions(query, args).queryKey);
  return state?.status === "error" && state.dataUpdatedAt > 0;
}

/** Lets failed reads start anew: the backend runs a query again only for a change of its data, or when it is new. */
export function forgetFailures(): void {
  queryClient.removeQueries({ type: "inactive", predicate: ({ state }) => state.status === "error" });
}
