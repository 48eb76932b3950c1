import { QueryClient, QueryObserver } from "@tanstack/react-query";
import type { ConvexReactClient } from "convex/react";
import { ConvexError } from "convex/values";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { LiveQueries } from "./live-queries";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test("what can't be read any more is shown no longer, and screens hear once when all of it is back", async () => {
  let result: unknown = "Ada";
  const updates: (() => void)[] = [];
  const read = () => {
    if (result instanceof Error) throw result;
    return result;
  };
  const live = new LiveQueries({
    query: async () => read(),
    watchQuery: () => ({
      localQueryResult: read,
      onUpdate: (update: () => void) => {
        updates.push(update);
        return () => {};
      },
    }),
  } as unknown as ConvexReactClient);
  const cache = new QueryClient({ defaultOptions: { queries: { queryFn: live.queryFn } } });
  live.connect(cache);
  const keys = ["people:get", "loans:get"].map((name) => ["convexQuery", name, {}]);
  for (const queryKey of keys) await cache.fetchQuery({ queryKey });
  const shown = () => keys.map((key) => cache.getQueryData(key));
  const change = (next: unknown) => {
    result = next;
    for (const update of [...updates]) update();
  };

  const onRecovery = vi.fn();
  live.onRecovery(onRecovery);
  change(new Error("Loan not found."));
  expect(shown()).toEqual([undefined, undefined]);
  change("Leo");
  expect(shown()).toEqual(["Leo", "Leo"]);
  vi.runAllTimers();
  expect(onRecovery).toHaveBeenCalledOnce();

  // A page whose cursor is no longer valid is read again, once.
  const subscriptions = updates.length;
  change(new ConvexError({ isConvexSystemError: true, paginationError: "InvalidCursor" }));
  expect(shown()).toEqual(["Leo", "Leo"]);
  const anew = updates.splice(0).slice(subscriptions);
  expect(anew).toHaveLength(keys.length);
  for (const update of anew) update();
  expect(updates).toEqual([]);
  expect(shown()).toEqual([undefined, undefined]);
});

test("a page that looks through too much rests between its reads, and is read anew for its reader", async () => {
  let result = 1;
  const updates = new Set<() => void>();
  const live = new LiveQueries({
    query: async () => result,
    watchQuery: () => ({
      localQueryResult: () => result,
      onUpdate: (update: () => void) => {
        updates.add(update);
        return () => updates.delete(update);
      },
    }),
  } as unknown as ConvexReactClient);
  const cache = new QueryClient({ defaultOptions: { queries: { queryFn: live.queryFn } } });
  live.connect(cache);
  const options = { queryKey: ["convexQuery", "loans:list", {}], staleTime: Infinity };
  await cache.fetchQuery(options);
  const observe = () => new QueryObserver(cache, options).subscribe(() => {});
  let leave = observe();
  live.restBetweenReads(cache.getQueryCache().getAll()[0]!.queryHash);
  /** Something changes in the company; a live page hears of it. */
  const change = () => {
    result += 1;
    for (const update of [...updates]) update();
    return [result, cache.getQueryData(options.queryKey)];
  };
  expect(change()).toEqual([2, 2]);
  expect(change()).toEqual([3, 2]);
  vi.advanceTimersByTime(60_000);
  expect([change(), change()]).toEqual([
    [4, 4],
    [5, 4],
  ]);
  live.readResting();
  expect(change()).toEqual([6, 6]);
  leave();
  live.readResting();
  vi.advanceTimersByTime(120_000);
  expect(change()).toEqual([7, 6]);
  leave = observe();
  expect(change()).toEqual([8, 8]);
  leave();
});
