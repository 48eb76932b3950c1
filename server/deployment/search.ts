import type { JSONValue } from "convex/values";
import type { Document } from "./document";
import { fieldReader, valueFromJson, type Predicate } from "./filter";
import { keyOf } from "./keys";
import { SortedIndex } from "./sorted-index";
import type { Table } from "./table";

export interface SearchFilter {
  type: "Search" | "Eq";
  fieldPath: string;
  value: JSONValue;
}

/** Words of a field, each between spaces, so that plain text search finds whole words and beginnings of words. */
const wordsOf = new Map<string, WeakMap<Document, string>>();

/**
 * Word search: rows with at least one of the words, the last one also as a beginning, since people are still typing
 * it. Rows with more matches come first, then the newest.
 */
export function searchTable(table: Table, searchName: string, filters: SearchFilter[]) {
  const definition = table.searches.get(searchName);
  if (!definition) throw new Error(`Search index ${table.name}.${searchName} not found.`);
  const text = filters.find((filter) => filter.type === "Search");
  if (text?.fieldPath !== definition.searchField) {
    throw new Error(`Search index ${table.name}.${searchName} needs a text for "${definition.searchField}".`);
  }
  const conditions = filters
    .filter((filter) => filter.type === "Eq")
    .map(({ fieldPath, value }): Predicate => {
      if (!definition.filterFields.includes(fieldPath)) {
        throw new Error(`Search index ${table.name}.${searchName} can't be filtered by "${fieldPath}".`);
      }
      const expected = keyOf(valueFromJson(value));
      const read = fieldReader(fieldPath);
      return (document) => keyOf(read(document)) === expected;
    });
  const terms = [...new Set(splitWords(text.value as string))];
  const read = fieldReader(definition.searchField);
  const score = (words: string): number => {
    let matches = 0;
    for (const [index, term] of terms.entries()) {
      if (words.includes(` ${term} `)) matches += 2;
      else if (index === terms.length - 1 && words.includes(` ${term}`)) matches += 1;
    }
    return matches;
  };
  const scores = new Map<Document, number>();
  for (const document of table.findWords(terms)) {
    const found = score(rememberedWords(`${table.name}.${searchName}`, document, read));
    if (found > 0 && conditions.every((condition) => condition(document.value))) scores.set(document, found);
  }
  const index = new SortedIndex(
    (document) => keyOf(-scores.get(document)!) + keyOf(-(document.value._creationTime as number)) + keyOf(document.id),
    scores.keys(),
  );
  const matches: Predicate = (document) =>
    score(joinWords(read(document))) > 0 && conditions.every((condition) => condition(document));
  return { index, matches };
}

function rememberedWords(name: string, document: Document, read: ReturnType<typeof fieldReader>): string {
  let known = wordsOf.get(name);
  if (!known) wordsOf.set(name, (known = new WeakMap()));
  let words = known.get(document);
  if (words === undefined) known.set(document, (words = joinWords(read(document.value))));
  return words;
}

function joinWords(value: unknown): string {
  return typeof value === "string" ? ` ${splitWords(value).join(" ")} ` : "";
}

function splitWords(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
}
