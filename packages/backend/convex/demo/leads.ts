/*
 * Fills the pages about leads with a sequence that takes new leads, two exports and two finished
 * imports. The two functions don't depend on each other, but both need the lead source
 * "home-journey" and add no lists without it. Most rows are written as finished results; only the
 * second export is real work, handed to the scheduled job.
 */
import { internal } from "../_generated/api";
import type { MutationCtx } from "../_generated/server";
import { leadSourceBySlug } from "../lib/organization/leadSources";
import { setTakesNewLeads } from "../lib/sequences/leadSequences";
import { DAY } from "./facts";
import type { Demo } from "./people";

/** Sequences for new leads, and lists of leads that members have exported. */
export async function addDemoLeads(ctx: MutationCtx, { orgId, now }: Demo): Promise<void> {
  const followUp = (
    await ctx.db
      .query("outboundSequences")
      .withIndex("by_orgId", (q) => q.eq("orgId", orgId))
      .collect()
  ).find(({ name }) => name === "New Lead Follow-Up");
  // An organization without a sequence of that name goes on without one.
  if (followUp) await setTakesNewLeads(ctx, followUp, true);

  const source = await leadSourceBySlug(ctx, orgId, "home-journey");
  if (!source) return;
  const wanted = { orgId, leadProviderId: source._id, rowCount: 0 };
  // A failed export over a range of 30 days, for which no job is started.
  await ctx.db.insert("leadExports", {
    ...wanted,
    startDate: now - 400 * DAY,
    endDate: now - 370 * DAY,
    status: "error",
    errorText: "The export didn't finish. Start it again.",
  });
  // Files are written by the job that serves members, too.
  const leadExportId = await ctx.db.insert("leadExports", {
    ...wanted,
    startDate: now - 60 * DAY,
    endDate: now,
    status: "pending",
  });
  // The scheduler starts the job only once this mutation has committed, so the job finds the
  // pending row.
  await ctx.scheduler.runAfter(0, internal.leadExportRuns.run, { leadExportId });
}

/** Lists that were imported some weeks ago. Their files are gone, and the leads have long been dealt with. */
export async function addDemoImports(ctx: MutationCtx, { orgId, members, now }: Demo): Promise<void> {
  const source = await leadSourceBySlug(ctx, orgId, "home-journey");
  const nora = members.get("nora");
  if (!source || !nora) return;
  // Builds a run that has gone through all its rows. Imported is what remains: 120 rows with 9
  // duplicates give 111, and 64 with 2 duplicates and 1 failure give 61.
  const done = (rows: number, duplicates: number, failed: number, daysAgo: number) => ({
    orgId,
    leadProviderId: source._id,
    createdBy: nora._id,
    storageKey: `imported ${daysAgo} days ago`,
    skipSequenceEnrollment: true,
    nextRow: rows,
    attempt: 1,
    officers: [],
    lastStepAt: now - daysAgo * DAY,
    totalRowCount: rows,
    processedRowCount: rows,
    duplicateRowCount: duplicates,
    failedRowCount: failed,
    importedRowCount: rows - duplicates - failed,
  });
  await ctx.db.insert("csvImports", { ...done(120, 9, 0, 24), status: "complete" });
  const reason = "loan officer not found";
  // Inserted before its failure, which needs the id. The counts, the error text and the failure
  // row tell of the same single lead, so change them together.
  const csvImportId = await ctx.db.insert("csvImports", {
    ...done(64, 2, 1, 17),
    status: "error",
    error: `1 lead couldn't be imported: row 41 (${reason}).`,
  });
  await ctx.db.insert("csvImportFailures", { orgId, csvImportId, row: 39, reason, attempt: 1 });
}
