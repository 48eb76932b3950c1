import { holdsTyped } from "@velto/utils/search-text";
import type { DocumentWorkspaceEntry } from "../records";

export const COLLECTIONS = [
  ["income", "Income"],
  ["assets", "Assets"],
  ["credit", "Credit"],
  ["property", "Property"],
  ["identity", "Identity"],
  ["other", "Other"],
  ["forms_disclosures", "Forms & Disclosures"],
] as const;

const PROCESSING_STAGES: readonly string[] = ["received", "hashing", "splitting", "classifying", "extracting"];

export const isProcessing = ({ stage }: DocumentWorkspaceEntry) => PROCESSING_STAGES.includes(stage ?? "");
export const isUnmatched = (entry: DocumentWorkspaceEntry) => entry.kind === "logical_document" && entry.unmatched;
/** Whether a member still has to check the document. One that doesn't matter for the loan needs no check. */
export const needsReview = (entry: DocumentWorkspaceEntry) =>
  entry.stage === "needs_review" && !(entry.kind === "logical_document" && entry.notRelevant);

export const entryCollections = (entry: DocumentWorkspaceEntry): readonly string[] =>
  entry.kind === "logical_document" ? entry.collections : [entry.collection];

/** Whether an entry has the text in its title, its upload's title, its kind or its other terms. */
export function matchesSearch(entry: DocumentWorkspaceEntry, search: string): boolean {
  const code = entry.kind === "logical_document" ? entry.documentCode : undefined;
  return holdsTyped([entry.title, entry.sourceTitle, code, entry.searchText?.join(" ")], search);
}

export interface Section {
  name: string;
  items: DocumentWorkspaceEntry[];
}

const newestFirst = (entries: DocumentWorkspaceEntry[]) => entries.toSorted((a, b) => b.updatedAt - a.updatedAt);
/** Of several pay stubs the latest counts; a statement's pages stand in their order. */
const byTitle = (entries: DocumentWorkspaceEntry[]) =>
  newestFirst(entries).toSorted((a, b) =>
    a.title.localeCompare(b.title, undefined, { sensitivity: "base", numeric: true }),
  );

/** The entries as the sidebar lists them. One that meets several rules stands in several sections. */
export function documentSections(entries: DocumentWorkspaceEntry[], search: string) {
  const visible = entries.filter((entry) => matchesSearch(entry, search));
  const uploads = visible.filter(({ kind }) => kind === "upload_source");
  const documents = visible.filter(({ kind }) => kind !== "upload_source");
  return {
    isEmpty: visible.length === 0,
    work: [
      { name: "Needs My Review", items: newestFirst(visible.filter((entry) => entry.needsMyReview)) },
      {
        name: "Processing & Needs Attention",
        items: newestFirst(visible.filter((entry) => entry.stage === "failed" || isProcessing(entry))),
      },
      { name: "Unmatched", items: newestFirst(visible.filter(isUnmatched)) },
    ] satisfies Section[],
    collections: COLLECTIONS.map(([key, name]): Section => {
      return { name, items: byTitle(documents.filter((entry) => entryCollections(entry).includes(key))) };
    }),
    history: { name: "Upload History", items: newestFirst(uploads) } satisfies Section,
  };
}
