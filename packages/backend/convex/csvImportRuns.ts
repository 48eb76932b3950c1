"use node";

import { CAMPAIGN_COLUMN, LINE_COLUMN, OFFICER_COLUMN, originalColumn, VELTO_FIELDS } from "@velto/leads/import-fields";
import { type LeadFile, readLeadFile } from "@velto/leads/lead-file";
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import type { ActionCtx } from "./_generated/server";
import { internalAction } from "./lib/functions";
import type { ImportRow } from "./lib/leads/importState";

// A large file with all its cells takes more memory than a hosted deployment gives to functions outside of Node.js.

const STEP = 4;
/** A hosted deployment ends actions after ten minutes. */
const LONGEST_RUN = 4 * 60_000;

type Rows = { index: number; row: ImportRow }[];
type Found = { csvImport: Doc<"csvImports">; storageId?: Id<"_storage"> } | null;

export const run = internalAction({
  args: { csvImportId: v.id("csvImports") },
  handler: async (ctx, { csvImportId }): Promise<null> => {
    const found: Found = await ctx.runQuery(internal.csvImportJobs.find, { csvImportId });
    if (found?.csvImport.status !== "pending") return null;
    const blob = found.storageId ? await ctx.storage.get(found.storageId) : null;
    const file = blob && readStored(new Uint8Array(await blob.arrayBuffer()));
    if (!file) {
      const error = "The uploaded file can't be read any more. Upload it again.";
      await ctx.runMutation(internal.csvImportJobs.giveUp, { csvImportId, error });
      return null;
    }
    await ctx.runMutation(internal.csvImportJobs.begin, { csvImportId, totalRowCount: file.rows.length });
    const until = Date.now() + LONGEST_RUN;
    let next: number | null = found.csvImport.nextRow;
    while (next !== null && next < file.rows.length) {
      if (Date.now() > until) return goOnLater(ctx, csvImportId);
      next = await takeStep(ctx, csvImportId, rowsOf(file, next, STEP));
    }
    // Another run has taken the import up.
    if (next === null) return null;
    for (;;) {
      if (Date.now() > until) return goOnLater(ctx, csvImportId);
      const failed: number[] = await ctx.runQuery(internal.csvImportJobs.failedBefore, { csvImportId, most: STEP });
      if (failed.length === 0) break;
      await retry(
        ctx,
        csvImportId,
        failed.flatMap((index) => rowsOf(file, index, 1)),
      );
    }
    await ctx.runMutation(internal.csvImportJobs.finish, { csvImportId });
    return null;
  },
});

function readStored(bytes: Uint8Array): LeadFile | null {
  try {
    return readLeadFile(bytes);
  } catch {
    return null;
  }
}

async function goOnLater(ctx: ActionCtx, csvImportId: Id<"csvImports">): Promise<null> {
  await ctx.scheduler.runAfter(0, internal.csvImportRuns.run, { csvImportId });
  return null;
}

const COLUMNS: ReadonlySet<string> = new Set([
  ...VELTO_FIELDS.flatMap(({ name }) => [name, originalColumn(name)]),
  OFFICER_COLUMN,
  CAMPAIGN_COLUMN,
  LINE_COLUMN,
]);

/** Only the columns from which leads are made; a file may hold anything. */
const rowsOf = ({ columnNames, rows }: LeadFile, from: number, count: number): Rows =>
  rows.slice(from, from + count).map((cells, offset) => ({
    index: from + offset,
    row: Object.fromEntries(
      columnNames.flatMap((name, at) => (COLUMNS.has(name) && cells[at] ? [[name, cells[at]]] : [])),
    ),
  }));

/** Stores the next lines. One on which the program fails is skipped, so that the others go on. */
async function takeStep(ctx: ActionCtx, csvImportId: Id<"csvImports">, rows: Rows): Promise<number | null> {
  try {
    return await ctx.runMutation(internal.csvImportJobs.step, { csvImportId, rows });
  } catch (error) {
    console.error("Leads of a file couldn't be stored.", error);
    if (rows.length === 1) return ctx.runMutation(internal.csvImportJobs.skip, { csvImportId, ...rows[0]! });
    let next: number | null = null;
    for (const row of rows) {
      next = await takeStep(ctx, csvImportId, [row]);
      if (next === null) return null;
    }
    return next;
  }
}

async function retry(ctx: ActionCtx, csvImportId: Id<"csvImports">, rows: Rows): Promise<void> {
  for (const each of rows) {
    try {
      await ctx.runMutation(internal.csvImportJobs.stepAgain, { csvImportId, rows: [each] });
    } catch (error) {
      console.error("A lead of a file couldn't be stored.", error);
      await ctx.runMutation(internal.csvImportJobs.skip, { csvImportId, ...each });
    }
  }
}
