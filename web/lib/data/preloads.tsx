import { type FunctionArgs, getFunctionName } from "convex/server";
import { createContext, type ReactNode, useContext } from "react";
import { type Query, queryClient, queryOptions } from "./query-client";

/** A backend read that a screen needs, with its arguments. */
export type Preload = readonly [query: Query, args?: Record<string, unknown>];

/** A preload whose arguments are checked against its query. */
export function queryPreload<Read extends Query>(query: Read, args?: FunctionArgs<Read>): Preload {
  return [query, args];
}

let unfinished: Promise<void>[] = [];

/** Starts the reads without waiting; reads that are cached cause no request. */
export function preloadQueries(preloads: readonly Preload[]): void {
  for (const [query, args = {}] of preloads) {
    const options = queryOptions(query, args);
    const read = queryClient.prefetchQuery(options);
    if (queryClient.getQueryState(options.queryKey)?.data === undefined) unfinished.push(read);
  }
}

/** Runs the function and returns a promise for the reads that it declares, or nothing when all of them are cached. */
export function withReads<Result>(declare: () => Result): { result: Result; reads?: Promise<unknown> } {
  unfinished = [];
  const result = declare();
  return unfinished.length > 0 ? { result, reads: Promise.all(unfinished) } : { result };
}

type Arguments = Readonly<Record<string, Record<string, unknown>>>;

const RouteArguments = createContext<Arguments>({});

/** A failed read isn't repeated while rendering: the screen would load for ever instead of showing the failure. */
const hasFailed = ([query, args = {}]: Preload) =>
  queryClient.getQueryState(queryOptions(query, args).queryKey)?.status === "error";

/** Declares what the screens below read, and with which arguments. The router starts these reads before it draws. */
export function PreloadBoundary({ preloads, children }: { preloads: readonly Preload[]; children?: ReactNode }) {
  const inherited = useContext(RouteArguments);
  preloadQueries(preloads.filter((preload) => !hasFailed(preload)));
  const own = Object.fromEntries(preloads.map(([query, args = {}]) => [getFunctionName(query), args]));
  return <RouteArguments value={{ ...inherited, ...own }}>{children}</RouteArguments>;
}

/** The arguments with which a route reads the query. */
export function useRouteArguments(query: Query): Record<string, unknown> | undefined {
  return useContext(RouteArguments)[getFunctionName(query)];
}

export const missingPreload = (query: Query) => new Error(`Missing route preload: ${getFunctionName(query)}`);
