import type { ValidatorJSON } from "convex/values";
import { Document, type Shelf } from "./document";
import { Draft } from "./draft";
import { fieldReader } from "./filter";
import { AFTER, keyOf } from "./keys";
import { NotLoaded, type Loader } from "./loader";
import type { Log, StoredRow } from "./log";
import { LatelyRead, type Memory } from "./memory";
import { IndexScan, SortedIndex, type KeyOf, type Scan } from "./sorted-index";
import { storeKeys, type Entry, type KeyChange } from "./stored-indexes";
import { idIn, StoredScan } from "./stored-scan";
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
/** Up to this size a table is read after the start even if its indexes lie on the disk: in memory, long lists come faster. */
const MEDIUM = 50_000;

/**
 * The documents of one table and their indexes. They are in memory once it is loaded. Until then, and for good when it is
 * very large, those that are asked for come from the disk by the indexes there.
 */
export class Table implements Shelf {
  /** All of them once it is loaded, before that those in use. */
  readonly documents = new Map<string, Document>();
  readonly searches = new Map<string, SearchDefinition>();
  readonly name: string;
  readonly number: number;
  readonly check: Check | undefined;
  readonly memory: Memory;
  /** Changes only between two transactions. */
  isLoaded = false;
  /** Number of the last row, which is at least how many there are. */
  lastRow: number;
  /** False once the disk has refused to store them. */
  storesKeys = true;
  /** The rows up to this one are in memory. */
  private loadedRow = 0;
  private readonly log: Log;
  private readonly indexFields = new Map<string, string[]>([
    ["by_creation_time", []],
    ["by_id", ["_id"]],
  ]);
  private readonly keyFunctions = new Map<string, KeyOf>();
  private readonly ownIndexes: string[] = [];
  private readonly usedIndexes: Set<string>;
  private readonly indexes = new Map<string, SortedIndex>();
  /** Indexes that lack rows, with those that are still to come. */
  private readonly filling = new Map<string, Iterator<Document>>();
  /** Brings the keys of one index to the disk. */
  private storing: Iterator<void> | undefined;
  private readonly draft = new Draft();
  private readonly readLately = new LatelyRead();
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
    for (const { indexDescriptor, fields } of definition?.indexes ?? []) {
      this.indexFields.set(indexDescriptor, fields);
      this.ownIndexes.push(indexDescriptor);
    }
    for (const search of definition?.searchIndexes ?? []) this.searches.set(search.indexDescriptor, search);
    this.usedIndexes = new Set(log.usedIndexes(this.number).filter((index) => this.indexFields.has(index)));
    if (this.isSmall) return;
    // What was of use before is filled along with the rows.
    for (const index of this.usedIndexes) this.addIndex(index, []);
  }

  get isSmall(): boolean {
    return isSmall(this.lastRow);
  }

  /** Answers without being loaded. */
  get isStored(): boolean {
    return this.log.indexes.find(this.number, "by_id") !== undefined;
  }

  /** Whether queries become faster once it is in memory. */
  get isWorthLoading(): boolean {
    return !this.isVeryLarge || this.lacksKeys;
  }

  /** All rows are there, and all indexes that are of use. */
  get isFilled(): boolean {
    return this.loadedRow === Infinity && this.filling.size === 0;
  }

  /**
   * Too large to be read before a query is answered. Its indexes are made beforehand, since the first query would wait
   * for seconds.
   */
  get isVeryLarge(): boolean {
    return this.lastRow > MEDIUM && this.searches.size === 0;
  }

  /** An index that the next start would have to wait for. */
  private get unstoredIndex(): string | undefined {
    if (this.isSmall || this.name.startsWith("_") || !this.storesKeys) return undefined;
    const wanted = ["by_id", ...this.usedIndexes, ...(this.isVeryLarge ? this.ownIndexes : [])];
    return wanted.find((name) => !this.log.indexes.find(this.number, name));
  }

  get lacksKeys(): boolean {
    return this.unstoredIndex !== undefined;
  }

  /** Takes rows from the log, then fills indexes, until the time is over or all is here. */
  load(until = Infinity): void {
    if (this.loadedRow < Infinity) this.loadRows(until);
    if (this.loadedRow < Infinity) return;
    for (const [name, documents] of this.filling) {
      if (!fill(this.indexes.get(name)!, documents, until)) return;
      this.filling.delete(name);
    }
  }

  private loadRows(until: number): void {
    for (const { row, id, value } of this.log.rows(this.number, this.loadedRow)) {
      this.loadedRow = row;
      const known = this.documents.get(id);
      const document = known ?? new Document(id, row, value);
      this.enter(undefined, document);
      if (!known) document.rest(this);
      if (performance.now() > until) return;
    }
    this.loadedRow = Infinity;
  }

  read(row: number): string {
    return this.log.text(this.number, row);
  }

  drop(document: Document): void {
    if (document.row > this.loadedRow) this.documents.delete(document.id);
  }

  get(id: string): Document | undefined {
    if (this.isLoaded) return this.documents.get(id);
    const changed = this.draft.get(id);
    if (changed !== undefined) return changed ?? undefined;
    const known = this.documents.get(id);
    if (known) return known;
    const index = this.log.indexes.find(this.number, "by_id")!;
    const [entry] = this.log.indexes.read(index, keyOf(id), keyOf(id) + AFTER, false, 1);
    return entry && this.rowOf(entry);
  }

  /** All rows that have one of the words somewhere, and maybe others. */
  findWords(words: string[]): Iterable<Document> {
    if (this.isLoaded) return this.documents.values();
    if (!this.isStored) throw new NotLoaded(this, this.loader.want(this));
    const unchanged = this.log.findWords(this.number, words).filter(({ id }) => this.draft.get(id) === undefined);
    return [...unchanged.map((row) => this.documents.get(row.id) ?? this.take(row)), ...this.draft.documents()];
  }

  /** The rows of an index from key `from` (included) to key `to` (excluded), or back. */
  scan(indexName: string, from: string, to: string, isDescending: boolean): Scan {
    const stored = this.isLoaded ? undefined : this.log.indexes.find(this.number, indexName);
    if (!stored) return new IndexScan(this.index(indexName), from, to, isDescending);
    const source = {
      keyOf: this.keyFor(indexName),
      draft: this.draft,
      read: this.log.indexes.read.bind(this.log.indexes, stored),
      rowOf: (entry: Entry) => this.rowOf(entry),
    };
    return new StoredScan(source, from, to, isDescending);
  }

  private rowOf({ key, row }: Entry): Document {
    const known = this.documents.get(idIn(key));
    if (known) return known;
    const stored = this.log.row(this.number, row);
    if (stored?.id !== idIn(key)) {
      console.error(`The indexes on the disk don't fit the rows of "${this.name}". They are made anew.`);
      this.log.indexes.distrust();
      throw new NotLoaded(this, this.loader.want(this));
    }
    return this.take(stored);
  }

  /**
   * A row from the disk stays in memory only the second time: a member who scrolls through old messages pushes nothing
   * out.
   */
  private take({ id, row, value }: StoredRow): Document {
    const document = new Document(id, row, value);
    if (this.readLately.has(row)) {
      this.documents.set(id, document);
      document.store(this);
    }
    return document;
  }

  /** The fields that order an index; creation time and id always follow them, so that no two rows are equal. */
  fieldsOf(indexName: string): string[] {
    const fields = this.indexFields.get(indexName);
    if (!fields) throw new Error(`Index ${this.name}.${indexName} not found.`);
    return indexName === "by_id" ? fields : [...fields, "_creationTime", "_id"];
  }

  hasIndex(name: string): boolean {
    return this.indexFields.has(name);
  }

  keyFor(indexName: string): KeyOf {
    let known = this.keyFunctions.get(indexName);
    if (known) return known;
    const readers = this.fieldsOf(indexName).map(fieldReader);
    // Joined, it is one plain string; added up, a tree of parts would stay in memory.
    known = ({ value }) => readers.map((read) => keyOf(read(value))).join("");
    this.keyFunctions.set(indexName, known);
    return known;
  }

  /** Throws `NotLoaded` while the index of a large table is being built. */
  private index(name: string): SortedIndex {
    const known = this.indexes.get(name);
    if (known && this.isLoaded && !this.filling.has(name)) return known;
    if (!this.usedIndexes.has(name)) {
      this.keyFor(name);
      this.usedIndexes.add(name);
      this.log.noteIndex(this.number, name);
    }
    if (!known) {
      if (this.isLoaded && isSmall(this.documents.size)) return this.addIndex(name, this.documents.values());
      this.fillIndex(name);
    }
    throw new NotLoaded(this, this.loader.want(this));
  }

  private fillIndex(name: string): void {
    this.addIndex(name, []);
    this.filling.set(name, this.documents.values());
  }

  private addIndex(name: string, documents: Iterable<Document>): SortedIndex {
    const index = new SortedIndex(this.keyFor(name), documents);
    this.indexes.set(name, index);
    return index;
  }

  /** To be called between two transactions. False when the disk has all keys. */
  storeSomeKeys(): boolean {
    const name = this.unstoredIndex;
    if (name === undefined) return false;
    if (!this.isFilled) return true;
    const index = this.indexes.get(name);
    if (!index) this.fillIndex(name);
    else {
      const begin = () => this.log.indexes.begin(this.number, name, JSON.stringify(this.fieldsOf(name)));
      this.storing ??= storeKeys(this.log.indexes, begin(), index);
      if (this.storing.next().done) {
        this.storing = undefined;
        if (!this.usedIndexes.has(name)) this.indexes.delete(name);
      }
    }
    return true;
  }

  /** Gives back the memory of a table that was read for its keys only. To be called between two transactions. */
  unload(): void {
    if (this.isWorthLoading || !this.storesKeys) return;
    this.isLoaded = false;
    this.loadedRow = 0;
    for (const document of this.documents.values()) {
      if (document.slot >= 0 && document.isUsed) continue;
      this.memory.remove(document);
      this.documents.delete(document.id);
    }
    // What stayed here would miss the changes until the rows are read again.
    this.indexes.clear();
    for (const index of this.usedIndexes) this.addIndex(index, []);
  }

  /** What a commit changes in the indexes on the disk. */
  keyChanges(before: Document | undefined, after: Document | undefined): KeyChange[] {
    return this.log.indexes.of(this.number).flatMap((index) => {
      const key = this.keyFor(index.name);
      const [from, to] = [before && key(before), after && key(after)];
      return from === to ? [] : [{ index, from, to }];
    });
  }

  takeRow(): number {
    return ++this.lastRow;
  }

  apply(before: Document | undefined, after: Document | undefined): void {
    if (this.isLoaded) return this.enter(before, after);
    // A value that no key can be made of fails here, not when it is stored.
    if (after) for (const { keyOf: key } of this.indexes.values()) key(after);
    this.draft.change((before ?? after)!.id, after);
  }

  /** The disk has the change now. */
  settle(before: Document | undefined, after: Document | undefined): void {
    if (this.isLoaded) return;
    const { id, row } = (before ?? after)!;
    if (row <= this.loadedRow) this.enter(before, after);
    else if (after) this.documents.set(id, after);
    else this.documents.delete(id);
  }

  /** The transaction is over, and either stored or taken back. */
  endDraft(): void {
    this.draft.clear();
  }

  /** All or nothing: a value that no key can be made of changes neither the rows nor an index. */
  private enter(before: Document | undefined, after: Document | undefined): void {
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
}

/** Rows may change meanwhile: those that are there already have come by a change. True when none is left. */
function fill(index: SortedIndex, documents: Iterator<Document>, until: number): boolean {
  for (let next = documents.next(); !next.done; next = documents.next()) {
    const key = index.keyOf(next.value);
    if (!index.has(key)) index.change(undefined, key, next.value);
    // No query has asked for this row yet.
    next.value.isUsed = false;
    if (performance.now() > until) return false;
  }
  return true;
}
