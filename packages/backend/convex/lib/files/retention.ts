import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { deleteFile } from "./files";

type File = Doc<"files">;

const DAY = 24 * 60 * 60_000;
const MOST_AT_ONCE = 500;

/** How many days a file is kept, by what it is for; null: as long as what it belongs to. */
const DAYS_KEPT: Record<File["purpose"], number | null> = {
  squareLogo: null,
  textLogo: null,
  smsMedia: null,
  voicemail: null,
  recording: null,
  document: null,
  credit: null,
  findings: null,
  rateSheet: null,
  guidelines: null,
  // Both hold leads as they came, with Social Security numbers: the one waits for a retry, the other to be fetched.
  csvImport: 7,
  leadExport: 7,
};

export async function dropOldFiles(ctx: MutationCtx): Promise<void> {
  for (const [purpose, days] of Object.entries(DAYS_KEPT) as [File["purpose"], number | null][]) {
    if (days === null) continue;
    const oldest = Date.now() - days * DAY;
    const files = await ctx.db
      .query("files")
      .withIndex("by_purpose", (q) => q.eq("purpose", purpose).lt("_creationTime", oldest))
      .take(MOST_AT_ONCE);
    for (const file of files) if ((await lastUse(ctx, file)) < oldest) await deleteFile(ctx, file);
  }
}

/** Retrying an import keeps its file for as long again. */
async function lastUse(ctx: QueryCtx, { purpose, key, _creationTime }: File): Promise<number> {
  if (purpose !== "csvImport") return _creationTime;
  const csvImport = await ctx.db
    .query("csvImports")
    .withIndex("by_storageKey", (q) => q.eq("storageKey", key))
    .first();
  return csvImport?.lastStepAt ?? _creationTime;
}
