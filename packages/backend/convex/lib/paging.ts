import type { PaginationResult } from "convex/server";

/** Rows that the database can't page by itself, as the one page of their list. */
export function onePage<Row>(rows: Row[]): PaginationResult<Row> {
  return { page: rows.slice(0, 200), isDone: true, continueCursor: "" };
}
