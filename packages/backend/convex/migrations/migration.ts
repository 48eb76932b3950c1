import type { WithoutSystemFields } from "convex/server";
import type { Doc, TableNames } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { withoutTriggers } from "../lib/batch";
import { inTime } from "../lib/paging";

/** A row as any earlier version may have left it: fields that no longer exist are `unknown`, new ones may be missing. */
export type StoredRow<Table extends TableNames> = Partial<Doc<Table>> & Record<string, unknown>;

/** The fields to change; `undefined` removes one. */
type RowPatch<Table extends TableNames> = Partial<WithoutSystemFields<Doc<Table>>> & Record<string, unknown>;

type Awaitable<Result> = Result | Promise<Result>;

export interface Migration {
  table: TableNames;
  change: (row: StoredRow<TableNames>, ctx: MutationCtx) => Awaitable<RowPatch<TableNames> | null>;
}

/**
 * A migration of every row of a table. `change` returns the fields to patch, or null for a row that is right already:
 * old and new rows stand side by side while it runs.
 */
export function changeRows<Table extends TableNames>(
  table: Table,
  change: (row: StoredRow<Table>, ctx: MutationCtx) => Awaitable<RowPatch<Table> | null>,
): Migration {
  return { table, change: change as unknown as Migration["change"] };
}

const BATCH = 200;

/** Migrates the next few rows and records the progress in the same transaction. Returns false when nothing is left. */
export async function migrateSome(ctx: MutationCtx, migrations: Record<string, Migration>): Promise<boolean> {
  const notes = new Map((await ctx.db.query("migrations").collect()).map((note) => [note.name, note]));
  const open = Object.entries(migrations).find(([name]) => !notes.get(name)?.isDone);
  if (!open) return false;
  const [name, { table, change }] = open;
  const note = notes.get(name);
  const options = inTime({ cursor: note?.cursor ?? null, numItems: BATCH });
  const { page, isDone, continueCursor } = await ctx.db.query(table).paginate(options);
  for (const row of page) {
    const patch = await change(row, ctx);
    if (patch) await withoutTriggers(ctx).db.patch(row._id, patch);
  }
  const progress = { name, isDone, cursor: isDone ? null : continueCursor };
  if (note) await ctx.db.patch(note._id, progress);
  else await ctx.db.insert("migrations", progress);
  return true;
}
