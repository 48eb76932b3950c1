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

/** Half of what one call may read on a hosted deployment: the rows of a page may have others joined to them. */
const MOST_READ = { maximumRowsRead: 8000, maximumBytesRead: 8 << 20 };

/** For each list whose conditions may drop most rows: a page ends in time, however few it holds, and the client goes on. */
export const inTime = (options: PaginationOptions): PaginationOptions => ({ ...options, ...MOST_READ });

/** Rows that one call looks through. */
const LOOKED_THROUGH = 4000;

interface Paged<Row> {
  paginate: (options: PaginationOptions) => Promise<PaginationResult<Row>>;
}

/** The first rows of a query, fewer where they are long: never more than one call may read. */
export async function firstRows<Row>(query: Paged<Row>, most = LOOKED_THROUGH): Promise<Row[]> {
  return (await query.paginate(inTime({ cursor: null, numItems: most }))).page;
}

/**
 * The rows with words that no index answers. Each page looks through one stretch of them, however few it holds, and the
 * client goes on: the cursor is a position among those that were found, and where their stretch begins.
 */
export async function pageWhere<Row>(
  query: Paged<Row>,
  isFound: (row: Row) => boolean,
  { cursor, numItems }: PaginationOptions,
): Promise<PaginationResult<Row>> {
  const [, position = "0", start = ""] = /^(\d+) (.*)$/s.exec(cursor ?? "") ?? [];
  const stretch = await query.paginate(inTime({ cursor: start || null, numItems: LOOKED_THROUGH }));
  const found = stretch.page.filter(isFound);
  const end = Number(position) + numItems;
  const isOver = end >= found.length;
  return {
    page: found.slice(Number(position), end),
    isDone: isOver && stretch.isDone,
    continueCursor: isOver ? `0 ${stretch.continueCursor}` : `${end} ${start}`,
  };
}
