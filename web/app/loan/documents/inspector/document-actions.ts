import type { DocumentWorkspaceEntry } from "../records";

export type DocumentAction = "review" | "retry" | "reprocess" | "processLegacy" | "restore" | "dismiss" | "remove";

export const ACTION_LABELS: Record<DocumentAction, string> = {
  review: "Mark as Reviewed",
  retry: "Retry Processing",
  reprocess: "Run OCR Again",
  processLegacy: "Run OCR",
  restore: "Restore Document",
  dismiss: "Mark as Not Relevant",
  remove: "Remove Uploaded File…",
};

/** What can be done with an entry as it stands. */
export function documentActions(entry: DocumentWorkspaceEntry | undefined): DocumentAction[] {
  if (!entry) return [];
  const isDocument = entry.kind === "logical_document";
  const isBeingRead = entry.stage === "classifying" || entry.stage === "extracting";
  const offered: Record<DocumentAction, boolean> = {
    review: entry.mayEndReview,
    retry: entry.stage === "failed",
    reprocess: isDocument && entry.documentCode !== undefined && !isBeingRead,
    processLegacy: entry.kind === "stored_document" && entry.canProcessWithOcr,
    restore: isDocument && entry.notRelevant,
    dismiss: isDocument && entry.unmatched && !entry.notRelevant,
    remove: entry.mayRemove,
  };
  return (Object.keys(ACTION_LABELS) as DocumentAction[]).filter((action) => offered[action]);
}
