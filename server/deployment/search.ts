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

// The most words that a hosted deployment looks up.
const MOST_WORDS = 16;
const MOST_FILTERS = 8;
/** Words that begin as the last one does, which people are still typing: the first ones in their order. */
const MOST_ENDINGS = 64;

/** Words of a field, each between spaces, so that plain text search finds whole words and beginnings of words. */
const wordsOf = new Map<string, WeakMap<Document, string>>();

/** Word search: rows with at least one of the words, the best first as `rank` has it, then the newest. */
export function searchTable(table: Table, searchName: string, filters: SearchFilter[]) {
  const definition = table.searches.get(searchName);
  if (!definition) throw new Error(`Search index ${table.name}.${searchName} not found.`);
  const text = filters.find((filter) => filter.type === "Search");
  if (text?.fieldPath !== definition.searchField) {
    throw new Error(`Search index ${table.name}.${searchName} needs a text for "${definition.searchField}".`);
  }
  if (filters.length > MOST_FILTERS) throw new Error(`A search takes ${MOST_FILTERS} filters at most.`);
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
  const terms = splitWords(text.value as string).slice(0, MOST_WORDS);
  const beginning = terms.pop();
  const wholeWords = [...new Set(terms)].filter((term) => term !== beginning);
  const read = fieldReader(definition.searchField);
  /** The words of a text that are looked for, each as often as it stands there. */
  const findIn = (words: string): string[] => {
    const found = beginning === undefined ? [] : wordsAt(words, ` ${beginning}`);
    for (const term of wholeWords) found.push(...wordsAt(words, ` ${term} `));
    return found;
  };

  const endings = new Set<string>();
  const candidates: Found[] = [];
  for (const document of table.findWords(beginning === undefined ? [] : [...wholeWords, beginning])) {
    const words = rememberedWords(`${table.name}.${searchName}`, document, read);
    const found = findIn(words);
    if (found.length === 0) continue;
    for (const word of found) if (word.startsWith(beginning!)) endings.add(word);
    // Beginnings are followed before the filters drop what belongs to others.
    if (conditions.every((condition) => condition(document.value)))
      candidates.push({ document, found, length: words.split(" ").length - 2 });
  }
  const known = new Set([...wholeWords, ...[...endings].sort().slice(0, MOST_ENDINGS)]);
  const scores = rank(candidates, known);
  const index = new SortedIndex(
    (document) => keyOf(-scores.get(document)!) + keyOf(-(document.value._creationTime as number)) + keyOf(document.id),
    scores.keys(),
  );
  const matches: Predicate = (document) =>
    findIn(joinWords(read(document))).length > 0 && conditions.every((condition) => condition(document));
  return { index, matches };
}

interface Found {
  document: Document;
  found: string[];
  length: number;
}

/**
 * Rare words count for more than common ones, a repeated word for little more than a single one, and in a long text each
 * for less. A hosted deployment weighs them alike, but knows how rare they are among all companies.
 */
function rank(candidates: Found[], known: ReadonlySet<string>): Map<Document, number> {
  const rows = candidates
    .map((row) => ({ ...row, found: row.found.filter((word) => known.has(word)) }))
    .filter(({ found }) => found.length > 0);
  const rowsWith = new Map<string, number>();
  for (const { found } of rows) for (const word of new Set(found)) rowsWith.set(word, (rowsWith.get(word) ?? 0) + 1);
  const usualLength = rows.reduce((sum, { length }) => sum + length, 0) / rows.length;
  return new Map(
    rows.map(({ document, found, length }) => {
      let score = 0;
      for (const word of new Set(found)) {
        const count = found.filter((other) => other === word).length;
        const rarity = Math.log(1 + (rows.length - rowsWith.get(word)! + 0.5) / (rowsWith.get(word)! + 0.5));
        score += (rarity * 2.2 * count) / (count + 1.2 * (0.25 + (0.75 * length) / usualLength));
      }
      return [document, score];
    }),
  );
}

/** Each word at whose beginning a part of the text stands. */
function wordsAt(words: string, part: string): string[] {
  const found: string[] = [];
  for (let at = words.indexOf(part); at >= 0; at = words.indexOf(part, at + 1))
    found.push(words.slice(at + 1, words.indexOf(" ", at + 1)));
  return found;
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
