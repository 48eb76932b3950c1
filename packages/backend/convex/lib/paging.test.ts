import type { PaginationResult } from "convex/server";
import { expect, test } from "vitest";
import { pageWhere } from "./paging";

test("a search goes on to the oldest row, page by page, with each that holds its words once", async () => {
  const rows = Array.from({ length: 9500 }, (_, index) => index);
  const query = {
    paginate: async ({ cursor, numItems }: { cursor: string | null; numItems: number }) => {
      const end = Number(cursor ?? 0) + numItems;
      return { page: rows.slice(Number(cursor ?? 0), end), isDone: end >= rows.length, continueCursor: String(end) };
    },
  };
  // Many in the first stretch, none in the second.
  const isFound = (row: number) => (row < 4000 && row % 100 === 7) || row > 9490;
  const found: number[] = [];
  let cursor: string | null = null;
  for (let isDone = false; !isDone;) {
    const result: PaginationResult<number> = await pageWhere(query, isFound, { cursor, numItems: 15 });
    expect(result.page.length).toBeLessThanOrEqual(15);
    found.push(...result.page);
    ({ continueCursor: cursor, isDone } = result);
  }
  expect(found).toEqual(rows.filter(isFound));
});
