import { LINE_COLUMN, OFFICER_COLUMN, originalColumn, VELTO_FIELDS } from "@velto/leads/import-fields";
import { type LeadValues, readLead } from "@velto/leads/read-lead";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { deleteFile, fileByKey } from "../files/files";
import { takeLoanNumber } from "../loan/loanNumbers";
import { newLead } from "../notifications/officerNews";
import { notify } from "../notifications/notify";
import { teamForSource } from "../organization/teams";
import { hasLoanOf, takeLead } from "./takeLead";

type Import = Doc<"csvImports">;
/** A line of the file by the names of its columns. */
export type ImportRow = Record<string, string>;

export async function continueImport(ctx: MutationCtx, csvImportId: Id<"csvImports">): Promise<void> {
  await ctx.scheduler.runAfter(0, internal.csvImportRuns.run, { csvImportId });
}

type Outcome =
  | { outcome: "accepted"; loanId: Id<"newLoans">; officerId: Id<"organizationMemberships"> }
  | { outcome: "duplicate" }
  | { reason: string };

/** Every new loan of the team writes the row with its numbers: an import must not be there at each step. */
const NUMBERS_AT_ONCE = 100;

async function importRow(
  ctx: MutationCtx,
  csvImport: Import,
  source: Doc<"leadProviders">,
  row: ImportRow,
  nextLoanNumber: () => Promise<string>,
): Promise<Outcome> {
  const officerId = ctx.db.normalizeId("organizationMemberships", row[OFFICER_COLUMN] ?? "");
  const officer = officerId && (await ctx.db.get(officerId));
  if (officer?.orgId !== csvImport.orgId || officer.role === "borrower") return { reason: "loan officer not found" };
  // An officer may leave the company while the leads come in.
  if (officer.isRemoved) return { reason: `${officer.fullName || "loan officer"} is no longer a member` };
  const read = readLead(row as LeadValues);
  if ("fault" in read) return { reason: read.fault };
  const payload = JSON.stringify(nested(row));
  // The same file may be chosen again. That makes no second loans, whatever the source compares.
  if (await hasLoanOf(ctx, source, payload)) return { outcome: "duplicate" };
  const taken = await takeLead(ctx, {
    source,
    lead: read.lead,
    payload,
    officerId: officer._id,
    actor: { kind: "member", membershipId: csvImport.createdBy },
    skipSequences: csvImport.skipSequenceEnrollment,
    tellNobody: true,
    batch: csvImport._id,
    nextLoanNumber,
  });
  if (taken.outcome === "duplicate") return taken;
  return { outcome: "accepted", loanId: taken.loan._id, officerId: officer._id };
}

/** As posted leads look, in the delivering service's own words. */
function nested(row: ImportRow): Record<string, Record<string, string>> {
  const payload: Record<string, Record<string, string>> = {};
  for (const { name } of VELTO_FIELDS) {
    const [group = "", field = ""] = name.split(".");
    const words = row[originalColumn(name)] ?? row[name];
    if (words) payload[group] = { ...payload[group], [field]: words };
  }
  return payload;
}

/** How many repeated lines are named: a whole file that comes again would name them all. */
const MOST_DUPLICATES = 100;

/** Stores some lines together with the import's progress, both or none. */
export async function importRows(
  ctx: MutationCtx,
  csvImport: Import,
  rows: readonly { index: number; row: ImportRow }[],
  settle: (row: { index: number; row: ImportRow }, reason: string | undefined) => Promise<void>,
): Promise<Partial<Import>> {
  const source = (await ctx.db.get(csvImport.leadProviderId))!;
  const officers = csvImport.officers.map((each) => ({ ...each }));
  const counts = { imported: 0, failed: 0 };
  const duplicates: number[] = [];
  let loanNumbers = csvImport.loanNumbers ?? { next: 0, end: 0 };
  const nextLoanNumber = async () => {
    if (loanNumbers.next === loanNumbers.end) {
      const { totalRowCount = 0, nextRow } = csvImport;
      const count = Math.max(rows.length, Math.min(NUMBERS_AT_ONCE, totalRowCount - nextRow));
      const next = await takeLoanNumber(ctx, (await teamForSource(ctx, source))._id, count);
      loanNumbers = { next, end: next + count };
    }
    const { next, end } = loanNumbers;
    loanNumbers = { next: next + 1, end };
    return String(next);
  };
  for (const each of rows) {
    const result = await importRow(ctx, csvImport, source, each.row, nextLoanNumber);
    await settle(each, "reason" in result ? result.reason : undefined);
    if ("reason" in result) counts.failed += 1;
    else if (result.outcome === "duplicate") duplicates.push(lineOf(each.index, each.row));
    else {
      counts.imported += 1;
      const told = officers.find(({ membershipId }) => membershipId === result.officerId);
      if (told) told.count += 1;
      else officers.push({ membershipId: result.officerId, loanId: result.loanId, count: 1 });
    }
  }
  return {
    loanNumbers,
    officers,
    processedRowCount: (csvImport.processedRowCount ?? 0) + rows.length,
    importedRowCount: (csvImport.importedRowCount ?? 0) + counts.imported,
    duplicateRowCount: (csvImport.duplicateRowCount ?? 0) + duplicates.length,
    duplicateLines: [...(csvImport.duplicateLines ?? []), ...duplicates].slice(0, MOST_DUPLICATES),
    failedRowCount: (csvImport.failedRowCount ?? 0) + counts.failed,
    lastStepAt: Date.now(),
  };
}

const LISTED = 10;
/** Officers who are told at once. Each may use several programs, and a hosted deployment counts what goes out to them. */
const TOLD = 50;

/** Tells how the import went: the member on the screen, and each officer once about all the new leads. */
export async function finishImport(ctx: MutationCtx, csvImport: Import): Promise<void> {
  const { _id, failedRowCount = 0, officers } = csvImport;
  for (const { membershipId, loanId, count } of officers.slice(0, TOLD)) {
    const loan = await ctx.db.get(loanId);
    if (!loan || membershipId === csvImport.createdBy) continue;
    await notify(ctx, {
      membershipIds: [membershipId],
      payload: newLead(loan),
      subjectId: _id,
      loan,
      count,
    });
  }
  // A retry tells of its own leads alone.
  const left = officers.slice(TOLD);
  await ctx.db.patch(_id, { officers: left, lastStepAt: Date.now() });
  if (left.length > 0) {
    await ctx.scheduler.runAfter(0, internal.csvImportJobs.finish, { csvImportId: _id });
    return;
  }
  if (failedRowCount === 0) {
    await ctx.db.patch(_id, { status: "complete" });
    // It may hold Social Security numbers.
    const file = await fileByKey(ctx, csvImport.storageKey);
    if (file) await deleteFile(ctx, file);
    return;
  }
  const failures = await ctx.db
    .query("csvImportFailures")
    .withIndex("by_csvImportId_row", (q) => q.eq("csvImportId", _id))
    .take(LISTED);
  const named = failures.map(({ row, line, reason }) => `row ${line ?? lineOf(row)} (${reason})`).join(", ");
  const others = failedRowCount - failures.length;
  const leads = failedRowCount === 1 ? "1 lead" : `${failedRowCount} leads`;
  await ctx.db.patch(_id, {
    status: "error",
    error: `${leads} couldn't be imported: ${named}${others > 0 ? ` and ${others} more` : ""}.`,
  });
}

/** Where the member finds a row. Files without that column begin below their header. */
export const lineOf = (index: number, row?: ImportRow): number => Number(row?.[LINE_COLUMN]) || index + 2;
