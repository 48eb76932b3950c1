import type { ValidatorJSON } from "convex/values";
import { Document, type Shelf } from "./document";
import { fieldReader } from "./filter";
import { keyOf } from "./keys";
import type { Log } from "./log";
import type { Memory } from "./memory";
import { SortedIndex } from "./sorted-index";
import type { Check } from "./validate";

export interface SearchDefinition {
  searchField: string;
  filterFields: string[];
}

/** What the package tells about a table when it is deployed; its own types leave the method out. */
export interface TableDefinition {
  indexes: { indexDescriptor: string; fields: string[] }[];
  searchIndexes: (SearchDefinition & { indexDescriptor: string })[];
  documentType: ValidatorJSON;
}

/** Up to this size an index is built when first used; a larger table has all of its indexes. */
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

  constructor(
    names: { name: string; number: number },
    definition: TableDefinition | undefined,
    check: Check | undefined,
    { log, memory }: { log: Log; memory: Memory },
  ) {
    this.name = names.name;
    this.number = names.number;
    this.check = check;
    this.log = log;
    this.memory = memory;
    this.lastRow = log.lastRow(this.number);
    for (const { indexDescriptor, fields } of definition?.indexes ?? []) this.indexFields.set(indexDescriptor, fields);
    for (const search of definition?.searchIndexes ?? []) this.searches.set(search.indexDescriptor, search);
  }

  get isSmall(): boolean {
    return isSmall(this.lastRow);
  }

  /** Takes rows from the log until the time is over or all are here. */
  load(until = Infinity): void {
    if (!this.isSmall && this.loadedRow === 0) this.completeIndexes();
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

  index(name: string): SortedIndex {
    let index = this.indexes.get(name);
    if (!index) {
      const readers = this.fieldsOf(name).map(fieldReader);
      // Joined, it is one plain string; added up, a tree of parts would stay in memory.
      const keyFor = ({ value }: Document) => readers.map((read) => keyOf(read(value))).join("");
      index = new SortedIndex(keyFor, this.documents.values());
      this.indexes.set(name, index);
    }
    return index;
  }

  takeRow(): number {
    const row = ++this.lastRow;
    if (row === SMALL + 1) this.completeIndexes();
    return row;
  }

  /** All or nothing: a value that no key can be made of changes neither the rows nor an index. */
  apply(before: Document | undefined, after: Document | undefined): void {
    const changes = Array.from(this.indexes.values(), (index) => ({
      index,
      from: before && index.keyOf(before),
      to: after && index.keyOf(after),
    }));
    if (after) this.documents.set(after.id, after);
    else this.documents.delete(before!.id);
    for (const { index, from, to } of changes) index.change(from, to, after);
  }

  private take(document: Document): void {
    this.apply(undefined, document);
    document.rest(this);
  }

  private completeIndexes(): void {
    for (const name of this.indexFields.keys()) if (name !== "by_id") this.index(name);
  }
}
