import type { api } from "@velto/backend/convex/_generated/api";
import type { FunctionReturnType } from "convex/server";

type Summary = FunctionReturnType<typeof api.loanDocumentWorkspace.getWorkspaceSummary>;
export type DocumentWorkspaceEntry = Extract<Summary, { status: "ok" }>["entries"][number];
export type DocumentEntryDetail = NonNullable<FunctionReturnType<typeof api.loanDocumentWorkspace.getWorkspaceEntry>>;
export type ExtractedField = NonNullable<DocumentEntryDetail["currentExtraction"]>["fields"][number];
export type ExtractionCitation = ExtractedField["citations"][number];
export type OpenDocument = FunctionReturnType<typeof api.loanDocumentWorkspace.getOpenDocuments>[number];
export type ReviewThreadList = FunctionReturnType<typeof api.documentReviewThreads.listForEntry>;
export type ReviewThreadItem = ReviewThreadList["threads"][number];
export type ReviewAnchor = ReviewThreadItem["thread"]["anchor"];
/** A spot on one of the document's files, which may be an earlier one. */
export type FileSpot = ReviewAnchor & { renditionKey: string };
export type PickedSpot = ReviewAnchor & { renditionKey?: string };

const NO_ENTRIES: DocumentWorkspaceEntry[] = [];

export const entriesOf = (summary: Summary): DocumentWorkspaceEntry[] =>
  summary.status === "ok" ? summary.entries : NO_ENTRIES;
