import type { Finding } from "../pending/pending-requests";

export type FindingDocument = Finding["returnedDocuments"][number];

export const productName = (provider: Finding["provider"]): string =>
  provider === "freddie-mac" ? "Loan Product Advisor" : "Desktop Underwriter";

/** When the agency was asked; an imported report says itself when that was. */
export const shownTime = ({ requestedAt, sourceEvidence, _creationTime }: Finding): number =>
  requestedAt ?? sourceEvidence?.occurredAt ?? _creationTime;

const KEY_ENDING = /(?:StorageKey|Key)$/;

function typeOf(field: string): string {
  if (field.includes("pdf")) return "pdf";
  if (field.includes("Html")) return "html";
  return field.includes("Json") ? "json" : "xml";
}

/** What the agency returned, then the files that an imported report came with. */
export function findingDocuments({
  returnedDocuments,
  sourceEvidence = {} as never,
}: Pick<Finding, "returnedDocuments" | "sourceEvidence">): FindingDocument[] {
  const documents = [...returnedDocuments];
  for (const [field, storageKey] of Object.entries<unknown>(sourceEvidence)) {
    if (typeof storageKey !== "string" || !KEY_ENDING.test(field)) continue;
    if (documents.some((document) => document.storageKey === storageKey)) continue;
    documents.push({ storageKey, title: field.replace(KEY_ENDING, ""), type: typeOf(field) });
  }
  return documents;
}

/** The document that holds the whole result. */
export function getPrimaryDocument(finding: Finding): FindingDocument | undefined {
  const papers = findingDocuments(finding).filter(({ type }) => type === "pdf");
  return (
    papers.find(({ kind }) => kind === "feedback") ??
    papers.find(({ storageKey }) => storageKey === finding.sourceEvidence?.pdfStorageKey) ??
    papers.find(({ kind }) => kind !== "credit" && kind !== "documentChecklist")
  );
}

const oneDecimal = (value: number) => Math.round(value * 10) / 10;

export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes}\u00A0B`;
  if (bytes < 1024 ** 2) return `${oneDecimal(bytes / 1024)}\u00A0KB`;
  return `${oneDecimal(bytes / 1024 ** 2)}\u00A0MB`;
}

export function getDecisionColor(decision: string | undefined): "green" | "yellow" | "red" {
  if (decision === "Approve/Eligible") return "green";
  return decision === "Refer/Eligible" ? "yellow" : "red";
}

export type FindingMessage = Finding["messages"][number];

const RANKS: Record<string, number> = { error: 0, warning: 1 };
export const getMessageRank = (level: string): number => RANKS[level] ?? 2;
export const getMessageColor = (level: string) => (["red", "yellow", "blue"] as const)[getMessageRank(level)] ?? "blue";

/** Errors first. The log of an imported report speaks like an agency. */
export function findingMessages({ messages, sourceEvidence }: Finding): FindingMessage[] {
  const logged = (sourceEvidence?.logMessages ?? []).map(({ severity, source, code = "SOURCE", message, raw }) => ({
    level: severity,
    category: source,
    code,
    message,
    actionDescription: raw,
    requiresAction: severity === "error",
  }));
  return [...messages, ...logged].toSorted((a, b) => getMessageRank(a.level) - getMessageRank(b.level));
}
