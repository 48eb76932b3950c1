import type { PaginationOptions, PaginationResult } from "convex/server";

/** Rows that the database can't page by itself, as the one page of their list. */
export function onePage<Row>(rows: Row[]): PaginationResult<Row> {
  return { page: rows.slice(0, 200), isDone: true, continueCursor: "" };
}

/** The same for who may want more of them: the cursor is a position. */
export function pageOf<Row>(rows: Row[], { cursor, numItems }: PaginationOptions): PaginationResult<Row> {
  const start = Number(cursor ?? 0);
  const end = start + numItems;
  return { page: rows.slice(start, end), isDone: end >= rows.length, continueCursor: String(end) };
}

/** For each list whose conditions may drop most rows: a page ends in time, however few it holds, and the client goes on. */
export const inTime = (options: PaginationOptions): PaginationOptions => ({ ...options, maximumRowsRead: 8000 });
