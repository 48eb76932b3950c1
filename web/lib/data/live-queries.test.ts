import { QueryClient } from "@tanstack/react-query";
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
