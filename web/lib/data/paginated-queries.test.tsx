import { makeFunctionReference, type PaginationResult } from "convex/server";
import { afterEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { SignedIn } from "@/testing/signed-in";
import { convex } from "./backend-client";
import { usePaginatedQuery } from "./paginated-queries";
import { queryClient } from "./query-client";

interface PageArguments {
  from: number;
  paginationOpts: { cursor: string | null; numItems: number };
}

/** A table of numbers, read as the backend reads pages: the end of a page stays where its first run put it. */
function serveNumbers(numbers: number[]) {
  const ends = new Map<string, number>();
  const listeners = new Set<() => void>();
  const read = ({ from, paginationOpts: { cursor, numItems } }: PageArguments): PaginationResult<number> => {
    const rows = numbers.filter((value) => value >= from && value > Number(cursor ?? -1)).toSorted((a, b) => a - b);
    const key = JSON.stringify([from, cursor, numItems]);
    const end = ends.get(key) ?? (rows.length > numItems ? rows[numItems - 1]! : Infinity);
    ends.set(key, end);
    return { page: rows.filter((value) => value <= end), isDone: end === Infinity, continueCursor: String(end) };
  };
  const argumentsOf = (call: unknown[]) => call[1] as PageArguments;
  vi.spyOn(convex, "query").mockImplementation(async (...call) => read(argumentsOf(call)));
  vi.spyOn(convex, "watchQuery").mockImplementation((...call) => ({
    onUpdate: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    localQueryResult: () => read(argumentsOf(call)),
    journal: () => undefined,
  }));
  return {
    add: (value: number) => {
      numbers.push(value);
      for (const listener of listeners) listener();
    },
    listeners,
  };
}

afterEach(() => {
  queryClient.clear();
  vi.restoreAllMocks();
});

test("a list grows by pages, loses no row to a new one, and starts over with other arguments", async () => {
  const table = serveNumbers([10, 20, 30, 40, 50, 60, 70]);
  const numbers = makeFunctionReference<"query">("numbers:list");
  const { result, rerender } = await renderHook(
    (props?: { from: number }) => usePaginatedQuery(numbers, { from: props?.from ?? 0 }, { initialNumItems: 3 }),
    { wrapper: SignedIn },
  );
  const shows = (status: string, rows: number[]) =>
    vi.waitFor(() => expect([result.current.status, result.current.results]).toEqual([status, rows]));

  await shows("CanLoadMore", [10, 20, 30]);
  result.current.loadMore(3);
  await shows("CanLoadMore", [10, 20, 30, 40, 50, 60]);
  table.add(5);
  table.add(35);
  await shows("CanLoadMore", [5, 10, 20, 30, 35, 40, 50, 60]);
  result.current.loadMore(3);
  await shows("Exhausted", [5, 10, 20, 30, 35, 40, 50, 60, 70]);
  result.current.loadMore(3);
  table.add(80);
  await shows("Exhausted", [5, 10, 20, 30, 35, 40, 50, 60, 70, 80]);

  await rerender({ from: 30 });
  await shows("CanLoadMore", [30, 35, 40]);
  queryClient.clear();
  expect(table.listeners.size).toBe(0);
});
