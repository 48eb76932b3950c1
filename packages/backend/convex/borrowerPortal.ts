import { bytesFromBase64, readBase64 } from "@velto/utils/base64";
import { checkReceived } from "@velto/utils/check";
import { fetchWithin } from "@velto/utils/fetch-within";
import { withoutLongText } from "@velto/utils/long-text";
import { parseUrl } from "@velto/utils/parse-url";
import { readAtMost } from "@velto/utils/read-at-most";
import { type Infer, v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { httpAction, type MutationCtx } from "./_generated/server";
import {
  addDocumentFile,
  addUpload,
  BORROWER_PORTAL,
  type DocumentFile,
  vDocumentFile,
  newerFile,
  replaceFile,
} from "./documentProcessing";
import { signingOf } from "./lib/documents/loanDocument";
import { fileByKey } from "./lib/files/files";
import { internalMutation } from "./lib/functions";
import { recordActivity } from "./lib/loan/activity";
import { findId } from "./lib/rows";
import { vPortalReport } from "./partners/borrowerPortal";
import { isSigned } from "./partners/signedReport";

type Told = Omit<Infer<typeof vPortalReport>["document"], "pdf" | "pdfUrl">;

/** What was done with a report and the file that came with it. */
type Outcome = "filed" | "notNeeded" | "noDocument" | "noLoan";

export const file = internalMutation({
  args: {
    loanId: v.string(),
    document: vPortalReport.fields.document.omit("pdf", "pdfUrl"),
    file: v.optional(vDocumentFile),
  },
  handler: async (ctx, { loanId, document, file: sent }): Promise<Outcome> => {
    const id = findId(ctx, "newLoans", loanId);
    const loan = id && (await ctx.db.get(id));
    if (!loan) return "noLoan";
    const known = await ctx.db
      .query("documents")
      .withIndex("by_loanId_externalId", (q) => q.eq("loanId", loan._id).eq("externalId", document.id))
      .first();
    if (document.signatures) return filePaper(ctx, { loan, known, document, sent });
    if (!sent) return known ? "notNeeded" : "noDocument";
    if ((known && (await isKnown(ctx, known, sent))) || (await isHere(ctx, loan, sent))) return "notNeeded";
    if (known) await replaceFile(ctx, loan, known, { fileName: document.title, file: sent });
    else await addUpload(ctx, loan, { fileName: document.title, file: sent, externalId: document.id });
    if (document.letterId) await receiveLetter(ctx, loan, document.letterId);
    return "filed";
  },
});

/** The portal names a letter that was asked for by the id of the request. */
async function receiveLetter(ctx: MutationCtx, { _id }: Doc<"newLoans">, letterId: string): Promise<void> {
  const requests = await ctx.db
    .query("explanationRequests")
    .withIndex("by_loanId", (q) => q.eq("loanId", _id))
    .collect();
  for (const request of requests)
    if (request.letterId === letterId) await ctx.db.patch(request._id, { status: "received" });
}

/** On a bad line borrowers hand in the same file several times, each time with another id. */
export async function isHere(ctx: MutationCtx, { _id }: Doc<"newLoans">, sent: DocumentFile): Promise<boolean> {
  const documents = await ctx.db
    .query("documents")
    .withIndex("by_loanId", (q) => q.eq("loanId", _id))
    .collect();
  return isAmong(
    ctx,
    documents.map(({ storageKey }) => storageKey),
    sent,
  );
}

/** The portal repeats a report whose answer was lost, also after it has sent a newer version. */
const isKnown = (ctx: MutationCtx, { storageKey, earlierStorageKeys = [] }: Doc<"documents">, sent: DocumentFile) =>
  isAmong(ctx, [storageKey, ...earlierStorageKeys], sent);

async function isAmong(
  ctx: MutationCtx,
  storageKeys: readonly (string | undefined)[],
  { storageId, size }: DocumentFile,
): Promise<boolean> {
  const content = (await ctx.db.system.get(storageId))?.sha256;
  if (!content) return false;
  for (const storageKey of storageKeys) {
    const file = storageKey ? await fileByKey(ctx, storageKey) : null;
    if (file?.size !== size || !file.storageId) continue;
    if ((await ctx.db.system.get(file.storageId))?.sha256 === content) return true;
  }
  return false;
}

interface Paper {
  loan: Doc<"newLoans">;
  known: Doc<"documents"> | null;
  document: Told;
  sent: DocumentFile | undefined;
}

async function filePaper(ctx: MutationCtx, { loan, known, document, sent }: Paper): Promise<Outcome> {
  const { given, wanted } = document.signatures!;
  // A signature that arrives before its paper is refused, and the portal repeats it: taken now, it would make the paper
  // itself a late report.
  if (!known && !sent) return "noDocument";
  // Reports overtake each other. A lower count is an older report, since signatures aren't taken back.
  const isLate = known !== null && (known.signedCount ?? 0) > given;
  if (isLate) return "notNeeded";
  const isNewest = sent !== undefined && !(known && (await isKnown(ctx, known, sent)));
  const storageKey = isNewest && (await addDocumentFile(ctx, loan.orgId, document.title, sent));
  const change = {
    ...signingOf(given, wanted),
    title: document.title,
    updatedAt: Date.now(),
    ...(storageKey && newerFile(known ?? {}, storageKey)),
  };
  if (known) await ctx.db.patch(known._id, change);
  else
    await ctx.db.insert("documents", {
      ...change,
      orgId: loan.orgId,
      loanId: loan._id,
      kind: document.isLoanEstimate ? "loan_estimate" : "generated_document",
      collection: "forms_disclosures",
      externalId: document.id,
    });
  if (given > (known?.signedCount ?? 0))
    await recordActivity(ctx, {
      loan,
      actor: BORROWER_PORTAL,
      actionText: `has ${given} of ${wanted} signatures on "${document.title}"`,
      event: { kind: "documentSigned" },
    });
  return storageKey ? "filed" : "notNeeded";
}

/** The most that a hosted deployment takes in one request. */
const MOST_BYTES = 20_000_000;

const LONGEST_DOWNLOAD = 60_000;

type Pdf = Uint8Array<ArrayBuffer>;

function checkPdf(pdf: Pdf): Pdf {
  // Some programs write a line of their own before it.
  if (!String.fromCharCode(...pdf.subarray(0, 1024)).includes("%PDF-")) throw new Error("The document isn't a PDF.");
  return pdf;
}

async function readReport(body: Uint8Array): Promise<{ report: Infer<typeof vPortalReport>; pdf: Pdf | undefined }> {
  const { json, text: file } = withoutLongText(body);
  const report = checkReceived(vPortalReport, JSON.parse(json));
  const { title, signatures, pdf: text, pdfUrl } = report.document;
  const { given, wanted } = signatures ?? { given: 0, wanted: 0 };
  if (!title.trim()) throw new Error("The document has no title.");
  if (![given, wanted].every(Number.isSafeInteger) || given < 0 || given > wanted)
    throw new Error("These signatures can't be counted.");
  // The key goes to the portal's own address only.
  if (pdfUrl !== undefined && parseUrl(pdfUrl)?.origin !== parseUrl(process.env.BORROWER_PORTAL_ADDRESS ?? "")?.origin)
    throw new Error("The document doesn't lie at the portal.");
  if (text === undefined) return { report, pdf: undefined };
  return { report, pdf: checkPdf(file && text === "" ? await readBase64(file) : bytesFromBase64(text)) };
}

/** Null when the file can't be fetched now. */
async function fetchPdf(url: string): Promise<Pdf | null> {
  const headers = { authorization: `Bearer ${process.env.BORROWER_PORTAL_KEY}` };
  const response = await fetchWithin(LONGEST_DOWNLOAD, url, { headers }).catch(() => null);
  return response?.ok ? checkPdf(new Uint8Array(await response.arrayBuffer())) : null;
}

/** Takes what the portal reports; its signature says that it was the portal. */
export const takeReport = httpAction(async (ctx, request) => {
  const body = await readAtMost(request, MOST_BYTES);
  if (!body) return new Response("The report is too large. Give the document's address as pdfUrl.", { status: 413 });
  const bytes = new Uint8Array(await body.arrayBuffer());
  if (!(await isSigned(request, bytes, process.env.BORROWER_PORTAL_KEY)))
    return new Response("Unauthorized", { status: 401 });
  let report: Infer<typeof vPortalReport>;
  let pdf: Pdf | null | undefined;
  try {
    ({ report, pdf } = await readReport(bytes));
    if (!pdf && report.document.pdfUrl) pdf = await fetchPdf(report.document.pdfUrl);
  } catch (error) {
    return new Response(`The report can't be read. ${(error as Error).message}`, { status: 400 });
  }
  if (pdf === null) return new Response("The document can't be fetched.", { status: 503 });
  const { pdf: _pdf, pdfUrl: _pdfUrl, ...document } = report.document;
  const contentType = "application/pdf";
  const storageId = pdf && (await ctx.storage.store(new Blob([pdf], { type: contentType })));
  const file = storageId && { storageId, size: pdf!.byteLength, contentType };
  const outcome = await ctx.runMutation(internal.borrowerPortal.file, { loanId: report.loanId, document, file });
  if (storageId && outcome !== "filed") await ctx.storage.delete(storageId);
  if (outcome === "noLoan") return new Response("This loan isn't known.", { status: 404 });
  if (outcome === "noDocument") return new Response("Send the document itself first.", { status: 409 });
  return Response.json({});
});
