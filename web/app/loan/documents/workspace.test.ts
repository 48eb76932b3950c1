import { expect, test } from "vitest";
import { documentActions } from "./inspector/document-actions";
import { valueLabel } from "./inspector/fields-inspector";
import type { DocumentWorkspaceEntry } from "./records";
import { documentSections } from "./sidebar/document-sections";
import { citationBox } from "./viewer/document-review-overlay";
import { closeEntry, openEntry, sanitize } from "./workspace-state";

const valid = new Set(["a", "b", "c"]);

test.each([
  ["doubled and unknown tabs go", { activeEntryId: "x", openEntryIds: ["a", "a", "x"] }, ["a"], "a"],
  ["the last tab is shown when none is named", { activeEntryId: null, openEntryIds: ["a", "b"] }, ["a", "b"], "b"],
  ["an entry may be looked at without a tab", { activeEntryId: "c", openEntryIds: [] }, [], "c"],
])("%s", (_, state, openEntryIds, activeEntryId) => {
  expect(sanitize(state, valid)).toEqual({ openEntryIds, activeEntryId });
});

test.each([
  ["b", "b", "c"],
  ["c", "c", "b"],
  ["b", "a", "b"],
])("while %s is shown, closing %s shows %s", (activeEntryId, closed, next) => {
  const state = closeEntry({ activeEntryId, openEntryIds: ["a", "b", "c"] }, closed);
  expect(state.activeEntryId).toBe(next);
  expect(openEntry(state, closed).openEntryIds.at(-1)).toBe(closed);
});

function entry(title: string, more: Partial<DocumentWorkspaceEntry> = {}): DocumentWorkspaceEntry {
  const shared = {
    entryId: title,
    title,
    updatedAt: 0,
    needsMyReview: false,
    mayEndReview: false,
    stage: "ready",
    sourceTitle: undefined,
  };
  const document = { kind: "logical_document", collections: ["income"], documentCode: undefined, unmatched: false };
  return { ...shared, ...document, notRelevant: false, logicalDocumentId: title, ...more } as DocumentWorkspaceEntry;
}

test("an entry stands in every section that it belongs to, uploads only in their history", () => {
  const entries = [
    entry("école", { updatedAt: 2 }),
    entry("Eck", { needsMyReview: true, stage: "failed", updatedAt: 3 }),
    entry("Both", { collections: ["income", "assets"], unmatched: true, documentCode: "bank_statement" } as object),
    entry("Scan", { kind: "upload_source", collection: "income", stage: "hashing", updatedAt: 4 } as object),
  ];
  const titles = (search: string) => {
    const { work, collections, history } = documentSections(entries, search);
    const filled = [...work, ...collections, history].filter(({ items }) => items.length > 0);
    return Object.fromEntries(filled.map(({ name, items }) => [name, items.map(({ title }) => title)]));
  };
  expect(titles("")).toEqual({
    "Needs My Review": ["Eck"],
    "Processing & Needs Attention": ["Scan", "Eck"],
    Unmatched: ["Both"],
    Income: ["Both", "Eck", "école"],
    Assets: ["Both"],
    "Upload History": ["Scan"],
  });
  expect(Object.keys(titles(" BANK_ "))).toEqual(["Unmatched", "Income", "Assets"]);
  const stubs = [1, 3, 2].map((updatedAt) => entry("Paystub", { updatedAt }));
  expect(documentSections(stubs, "").collections[0]?.items.map(({ updatedAt }) => updatedAt)).toEqual([3, 2, 1]);
});

test.each<[string, Partial<DocumentWorkspaceEntry>, string[]]>([
  ["a failed upload", { kind: "upload_source", stage: "failed" } as object, ["retry"]],
  ["a recognised document", { documentCode: "w2" } as object, ["reprocess"]],
  ["one that is being read", { documentCode: "w2", stage: "extracting" } as object, []],
  ["an unmatched one", { unmatched: true } as object, ["dismiss"]],
  ["one marked not relevant", { unmatched: true, notRelevant: true } as object, ["restore"]],
])("the menu of %s", (_, more, actions) => {
  expect(documentActions(entry("x", more))).toEqual(actions);
});

test("values as people read them", () => {
  expect([null, false, 0, 1234.567, "W-2"].map(valueLabel)).toEqual(["Not found", "No", "0", "1,234.57", "W-2"]);
});

test("a citation of one point can still be seen", () => {
  const point = { x: 0.25, y: 0.5 };
  expect(citationBox({ normalizedPolygon: [point, point] })).toEqual({
    left: "25%",
    top: "50%",
    width: "0.5%",
    height: "0.5%",
  });
  expect(citationBox({})).toBeNull();
});
