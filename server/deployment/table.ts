import type { ValidatorJSON } from "convex/values";
import { Document, type Shelf } from "./document";
import { fieldReader } from "./filter";
import { keyOf } from "./keys";
import { NotLoaded, type Loader } from "./loader";
import type { Log } from "./log";
import type { Memory } from "./memory";
import { SortedIndex } from "./sorted-index";
import type { Check } from "./validate";

interface SearchDefinition {
  searchField: string;
  filterFields: string[];
}

/** What the package tells about a table when it is deployed; its own types leave the method out. */
export interface TableDefinition {
  indexes: { indexDescriptor: string; fields: string[] }[];
  searchIndexes: (SearchDefinition & { indexDescriptor: string })[];
  documentType: ValidatorJSON;
}

/** Up to this size rows are read and an index is built at once when they are first needed. */
const SMALL = 2_000;
export const isSmall = (rows: number): boolean => rows <= SMALL;

/** The documents of one table, in the order of their creation, and their indexes. */
export class Table implements Shelf {
  readonly documents = new Map<string, Document>();
  readonly searches = new Map<string, SearchDefinition>();
  readonly name: string;
  readonly number: number;
  readonly check: Check | undefined;
  readonly memory: Memory;
  isLoaded = false;
  /** Number of the last row, which is at least how many there are. */
  lastRow: number;
  private loadedRow = 0;
  private readonly log: Log;
  private readonly indexFields = new Map<string, string[]>([
    ["by_creation_time", []],
    ["by_id", ["_id"]],
  ]);
  private readonly indexes = new Map<string, SortedIndex>();
  /** Indexes that lack rows, with those that are still to come. */
  private readonly filling = new Map<string, Iterator<Document>>();
  private readonly loader: Loader;

  constructor(
    names: { name: string; number: number },
    definition: TableDefinition | undefined,
    check: Check | undefined,
    { log, memory, loader }: { log: Log; memory: Memory; loader: Loader },
  ) {
    this.name = names.name;
    this.number = names.number;
    this.check = check;
    this.log = log;
    this.memory = memory;
    this.loader = loader;
    this.lastRow = log.lastRow(this.number);
    for (const { indexDescriptor, fields } of definition?.indexes ?? []) this.indexFields.set(indexDescriptor, fields);
    for (const search of definition?.searchIndexes ?? []) this.searches.set(search.indexDescriptor, search);
    if (this.isSmall) return;
    // What was of use before is filled along with the rows.
    for (const index of log.usedIndexes(this.number)) if (this.indexFields.has(index)) this.addIndex(index, []);
  }

  get isSmall(): boolean {
    return isSmall(this.lastRow);
  }

  get isReady(): boolean {
    return this.isLoaded && this.filling.size === 0;
  }

  /** Takes rows from the log, then fills indexes, until the time is over or all is here. */
  load(until = Infinity): void {
    if (!this.isLoaded) this.loadRows(until);
    if (!this.isLoaded) return;
    for (const [name, documents] of this.filling) {
      if (!fill(this.indexes.get(name)!, documents, until)) return;
      this.filling.delete(name);
    }
  }

  private loadRows(until: number): void {
    for (const { row, id, value } of this.log.rows(this.number, this.loadedRow)) {
      this.loadedRow = row;
      this.take(new Document(id, row, value));
      if (performance.now() > until) return;
    }
    this.isLoaded = true;
  }

  read(row: number): string {
    return this.log.text(this.number, row);
  }

  /** The fields that order an index; creation time and id always follow them, so that no two rows are equal. */
  fieldsOf(indexName: string): string[] {
    const fields = this.indexFields.get(indexName);
    if (!fields) throw new Error(`Index ${this.name}.${indexName} not found.`);
    return indexName === "by_id" ? fields : [...fields, "_creationTime", "_id"];
  }

  /** Throws `NotLoaded` while the index of a large table is being built. */
  index(name: string): SortedIndex {
    const known = this.indexes.get(name);
    if (known && !this.filling.has(name)) return known;
    if (!known) {
      this.log.noteIndex(this.number, name);
      if (isSmall(this.documents.size)) return this.addIndex(name, this.documents.values());
      this.addIndex(name, []);
      this.filling.set(name, this.documents.values());
    }
    throw new NotLoaded(this, this.loader.want(this));
  }

  private addIndex(name: string, documents: Iterable<Document>): SortedIndex {
    const readers = this.fieldsOf(name).map(fieldReader);
    // Joined, it is one plain string; added up, a tree of parts would stay in memory.
    const keyFor = ({ value }: Document) => readers.map((read) => keyOf(read(value))).join("");
    const index = new SortedIndex(keyFor, documents);
    this.indexes.set(name, index);
    return index;
  }

  takeRow(): number {
    return ++this.lastRow;
  }

  /** All or nothing: a value that no key can be made of changes neither the rows nor an index. */
  apply(before: Document | undefined, after: Document | undefined): void {
    const changes = Array.from(this.indexes, ([name, index]) => {
      const from = before && index.keyOf(before);
      // The row may not have come to an index that is being filled.
      const isMissing = from !== undefined && this.filling.has(name) && !index.has(from);
      return { index, from: isMissing ? undefined : from, to: after && index.keyOf(after) };
    });
    if (after) this.documents.set(after.id, after);
    else this.documents.delete(before!.id);
    for (const { index, from, to } of changes) index.change(from, to, after);
  }

  private take(document: Document): void {
    this.apply(undefined, document);
    document.rest(this);
  }
}

/** Rows may change meanwhile: those that are there already have come by a change. True when none is left. */
function fill(index: SortedIndex, documents: Iterator<Document>, until: number): boolean {
  for (let next = documents.next(); !next.done; next = documents.next()) {
    const key = index.keyOf(next.value);
    if (!index.has(key)) index.change(undefined, key, next.value);
    // Nobody has asked for it.
    next.value.isUsed = false;
    if (performance.now() > until) return false;
  }
  return true;
}
