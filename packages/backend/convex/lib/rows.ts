import type { WithoutSystemFields } from "convex/server";
import type { GenericValidator } from "convex/values";
import type { Doc, Id, TableNames } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import type { Caller } from "./caller";
import { failGone } from "./errors";

type OwnedTable = { [T in TableNames]: Doc<T> extends { orgId: Id<"organizations"> } ? T : never }[TableNames];

export type NewRow<T extends TableNames> = WithoutSystemFields<Doc<T>>;

/** For arguments that are stored under a table's own names, but allow less than the table does. */
export type FieldsOf<T extends TableNames> = { [Field in keyof NewRow<T>]?: GenericValidator };

/**
 * The id in a text from an address, a link or a cookie, or null. A remembered selection whose row is gone must not
 * break its screen.
 */
export function findId<T extends TableNames>(ctx: QueryCtx, table: T, text: string | null | undefined): Id<T> | null {
  return text ? ctx.db.normalizeId(table, text) : null;
}

/** The row if it belongs to the caller's organisation. It may be a colleague's: compare the `membershipId` where that matters. */
export async function findOwnRow<T extends OwnedTable>(
  ctx: QueryCtx & { caller: Caller },
  table: T,
  id: string | null | undefined,
): Promise<Doc<T> | null> {
  const rowId = findId(ctx, table, id);
  const row = rowId ? await ctx.db.get(rowId) : null;
  return row && (row as { orgId?: unknown }).orgId === ctx.caller.organization._id ? (row as Doc<T>) : null;
}

/** The same, or a refusal. What belongs to a loan needs `loanById` as well. */
export async function ownRow<T extends OwnedTable>(
  ctx: QueryCtx & { caller: Caller },
  table: T,
  id: string,
): Promise<Doc<T>> {
  return (await findOwnRow(ctx, table, id)) ?? failGone();
}

/** A loan's own rows, oldest first. */
export const rowsOfLoan = <
  Table extends
    | "loanAssets"
    | "loanEmployments"
    | "loanIncomes"
    | "loanLiabilities"
    | "loanProperties"
    | "loanScenarios",
>(
  ctx: QueryCtx,
  table: Table,
  loanId: Id<"newLoans">,
) =>
  ctx.db
    .query(table as "loanAssets")
    .withIndex("by_loanId", (q) => q.eq("loanId", loanId))
    .collect() as Promise<unknown> as Promise<Doc<Table>[]>;

/** The row without the members that stay in the backend. */
export function without<Row extends object, Key extends keyof Row>(row: Row, ...keys: Key[]): Omit<Row, Key> {
  const hidden: readonly PropertyKey[] = keys;
  // Lists copy every row; a copy that members are deleted from is slow for all that read it afterwards.
  const rest: Partial<Row> = {};
  for (const key in row) if (!hidden.includes(key)) rest[key] = row[key];
  return rest as Omit<Row, Key>;
}
