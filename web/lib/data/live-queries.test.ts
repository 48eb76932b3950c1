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

test("pages that look through too much rest between their reads, and are read anew together for their reader", async () => {
  let result = 1;
  const updates = new Set<() => void>();
  const live = new LiveQueries({
    query: async () => result,
    watchQuery: () => ({
      localQueryResult: () => result,
      journal: () => "end",
      onUpdate: (update: () => void) => {
        updates.add(update);
        return () => updates.delete(update);
      },
    }),
  } as unknown as ConvexReactClient);
  const cache = new QueryClient({ defaultOptions: { queries: { queryFn: live.queryFn } } });
  live.connect(cache);
  const pages = [1, 2].map((page) => ({ queryKey: ["convexQuery", "loans:list", { page }], staleTime: Infinity }));
  const observe = () => pages.map((page) => new QueryObserver(cache, page).subscribe(() => {}));
  let leave = observe();
  await vi.advanceTimersByTimeAsync(30_000);
  /** Something changes in the company; a live page hears of it. */
  const change = async () => {
    result += 1;
    for (const update of [...updates]) update();
    await vi.advanceTimersByTimeAsync(0);
    return [result, ...pages.map(({ queryKey }) => cache.getQueryData(queryKey))];
  };
  const restAll = () => {
    for (const { queryHash } of cache.getQueryCache().getAll()) live.restBetweenReads(queryHash);
  };
  expect(await change()).toEqual([2, 2, 2]);
  restAll();
  expect(await change()).toEqual([3, 2, 2]);
  await vi.advanceTimersByTimeAsync(40_000);
  // The list has grown by a page, which waits for the others.
  pages.push({ queryKey: ["convexQuery", "loans:list", { page: 3 }], staleTime: Infinity });
  await cache.fetchQuery(pages[2]!);
  leave.push(new QueryObserver(cache, pages[2]!).subscribe(() => {}));
  restAll();
  expect(await change()).toEqual([4, 2, 2, 3]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([await change(), await change()]).toEqual([
    [5, 5, 5, 5],
    [6, 5, 5, 5],
  ]);
  live.readResting();
  expect(await change()).toEqual([7, 7, 7, 7]);
  for (const stop of leave) stop();
  live.readResting();
  await vi.advanceTimersByTimeAsync(120_000);
  expect(await change()).toEqual([8, 7, 7, 7]);
  leave = observe();
  expect(await change()).toEqual([9, 9, 9, 9]);
  for (const stop of leave) stop();
});
