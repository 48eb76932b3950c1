import { makeFunctionReference, type PaginationResult } from "convex/server";
import { ConvexError } from "convex/values";
import { afterEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { SignedIn } from "@/testing/signed-in";
import { convex } from "./backend-client";
import { KeptContext } from "../navigation/kept-state";
import { useListPages, usePaginatedQuery } from "./paginated-queries";
import { queryClient } from "./query-client";

interface PageArguments {
  from: number;
  paginationOpts: { cursor: string | null; numItems: number; endCursor?: string };
}

/**
 * A table of numbers, read in pages as the backend does it: a page keeps the end that its first read found, and only so
 * many rows are read at once, including those that a condition drops.
 */
function serveNumbers(numbers: number[], { least = 0, mostRead = Infinity } = {}) {
  const isKept = (value: number) => value >= least;
  const ends = new Map<string, number>();
  /** The number of spaces in a cursor tells to which database query it belongs. */
  let blanks = "";
  const listeners = new Map<string, () => void>();
  const read = ({ from, paginationOpts }: PageArguments): PaginationResult<number> => {
    const { cursor, numItems, endCursor } = paginationOpts;
    if ([cursor, endCursor].some((place) => place && place !== place.trimEnd() + blanks))
      throw new ConvexError({ isConvexSystemError: true, paginationError: "InvalidCursor" });
    const rows = numbers.filter((value) => value >= from && value > Number(cursor ?? -1)).toSorted((a, b) => a - b);
    const key = JSON.stringify([from, paginationOpts]);
    const place = Math.min(rows.indexOf(rows.filter(isKept)[numItems - 1]!) + 1 || Infinity, mostRead);
    const first = endCursor === undefined ? (rows.length > place ? rows[place - 1]! : Infinity) : Number(endCursor);
    const end = ends.get(key) ?? first;
    ends.set(key, end);
    const page = rows.filter((value) => value <= end && isKept(value));
    const splitCursor = `${page[(page.length - 1) >> 1]}${blanks}`;
    return { page, isDone: end === Infinity, continueCursor: `${end}${blanks}`, splitCursor };
  };
  const argumentsOf = (call: unknown[]) => call[1] as PageArguments;
  vi.spyOn(convex, "query").mockImplementation(async (...call) => read(argumentsOf(call)));
  vi.spyOn(convex, "watchQuery").mockImplementation((...call) => ({
    onUpdate: (listener) => {
      const key = JSON.stringify(argumentsOf(call).paginationOpts);
      listeners.set(key, listener);
      return () => listeners.delete(key);
    },
    localQueryResult: () => read(argumentsOf(call)),
    journal: () => undefined,
  }));
  return {
    add: (...values: number[]) => {
      numbers.push(...values);
      for (const listener of listeners.values()) listener();
    },
    /** From now on the function uses another database query. */
    askOtherwise: () => {
      blanks += " ";
      ends.clear();
      for (const listener of listeners.values()) listener();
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

test("a list has all its pages again when the member comes back to its screen, and only there", async () => {
  serveNumbers([10, 20, 30, 40, 50, 60, 70]);
  const numbers = makeFunctionReference<"query">("numbers:list");
  const open = (kept: Map<string, unknown>) =>
    renderHook(() => useListPages(numbers, { from: 0 }, { initialNumItems: 3, keptAs: "numbers" }).list, {
      wrapper: ({ children }) => (
        <SignedIn>
          <KeptContext value={kept}>{children}</KeptContext>
        </SignedIn>
      ),
    });
  const entry = new Map<string, unknown>();
  const first = await open(entry);
  await vi.waitFor(() => expect(first.result.current.status).toBe("CanLoadMore"));
  first.result.current.loadMore(3);
  await vi.waitFor(() => expect(first.result.current.results).toHaveLength(6));
  await first.unmount();
  for (const [kept, rows] of [
    [new Map<string, unknown>(), [10, 20, 30]],
    [entry, [10, 20, 30, 40, 50, 60]],
  ] as const) {
    const { result, unmount } = await open(kept);
    await vi.waitFor(() => expect(result.current).toMatchObject({ status: "CanLoadMore", results: rows }));
    await unmount();
  }
});

test("a list goes on by itself where a condition has dropped nearly all", async () => {
  serveNumbers(
    Array.from({ length: 20 }, (_, index) => index),
    { least: 16, mostRead: 5 },
  );
  const numbers = makeFunctionReference<"query">("numbers:list");
  const { result } = await renderHook(() => usePaginatedQuery(numbers, { from: 0 }, { initialNumItems: 3 }), {
    wrapper: SignedIn,
  });
  await vi.waitFor(() => expect(result.current).toMatchObject({ status: "CanLoadMore", results: [16, 17, 18] }));
});

test("a list fills up behind a smaller first page, which changes by itself", async () => {
  const table = serveNumbers([10, 20, 30, 40, 50, 60]);
  const numbers = makeFunctionReference<"query">("numbers:list");
  const { result } = await renderHook(
    () => usePaginatedQuery(numbers, { from: 0 }, { initialNumItems: 3, newest: 2 }),
    { wrapper: SignedIn },
  );
  const shows = (results: number[]) =>
    vi.waitFor(() => expect(result.current).toMatchObject({ status: "CanLoadMore", results }));
  await shows([10, 20, 30, 40, 50]);
  table.add(5);
  await shows([5, 10, 20, 30, 40, 50]);
  expect([...table.listeners.keys()].map((key) => (JSON.parse(key) as { numItems: number }).numItems)).toEqual([2, 3]);
});

test("a page that has grown to twice its size goes on as two, and is read no more as one", async () => {
  const table = serveNumbers([10, 20, 30, 40, 50, 60, 70]);
  const numbers = makeFunctionReference<"query">("numbers:list");
  const { result } = await renderHook(() => usePaginatedQuery(numbers, { from: 0 }, { initialNumItems: 3 }), {
    wrapper: SignedIn,
  });
  await vi.waitFor(() => expect(result.current.results).toEqual([10, 20, 30]));
  // More rows are added while the two pages are still being read.
  const answer = vi.mocked(convex.query).getMockImplementation()!;
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  vi.mocked(convex.query).mockImplementation((...call) => held.then(() => answer(...call)));
  for (const row of [1, 2, 3, 4, 5, 6]) {
    table.add(row);
    await vi.waitFor(() => expect(result.current.results).toContain(row));
  }
  release();
  await vi.waitFor(() =>
    expect([...table.listeners.keys()].map((key) => JSON.parse(key) as object)).toEqual([
      { cursor: null, numItems: 3, endCursor: "4" },
      { cursor: "4", numItems: 3, endCursor: "30" },
    ]),
  );
  table.add(7);
  await vi.waitFor(() => expect(result.current.results).toEqual([1, 2, 3, 4, 5, 6, 7, 10, 20, 30]));
  result.current.loadMore(3);
  await vi.waitFor(() => expect(result.current.results).toEqual([1, 2, 3, 4, 5, 6, 7, 10, 20, 30, 40, 50, 60]));

  // None of these cursors is valid any more: the same number of rows is read anew.
  table.askOtherwise();
  await vi.waitFor(() => expect(result.current.status).toBe("Exhausted"));
  expect(result.current.results).toEqual([1, 2, 3, 4, 5, 6, 7, 10, 20, 30, 40, 50, 60, 70]);
});
