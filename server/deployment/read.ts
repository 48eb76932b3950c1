import { createHash } from "node:crypto";
import type { JSONValue } from "convex/values";
import type { CursorSeal } from "./cursor-seal";
import type { Document } from "./document";
import { compileFilter, valueFromJson, type Predicate } from "./filter";
import { AFTER, keyOf } from "./keys";
import type { Execution } from "./frame";
import { searchTable, type SearchFilter } from "./search";
import { IndexScan, type KeyOf, type Scan } from "./sorted-index";
import type { Change, Store } from "./store";
import type { Table } from "./table";
import type { Tally } from "./tally";

export interface QueryJson {
  source: SourceJson;
  operators: ({ filter: JSONValue } | { limit: number })[];
}

type SourceJson =
  | { type: "FullTableScan"; tableName: string; order: Order }
  | { type: "IndexRange"; indexName: string; range: Bound[]; order: Order }
  | { type: "Search"; indexName: string; filters: SearchFilter[] };

type Order = "asc" | "desc" | null;

interface Bound {
  type: "Eq" | "Gt" | "Gte" | "Lt" | "Lte";
  fieldPath: string;
  value: JSONValue;
}

/** A stretch of an index that a query has really looked at, with the conditions its rows had to meet. */
interface ReadRange {
  table: Table;
  /** Null for a search, which looks at the whole table. */
  keyOf: KeyOf | null;
  from: string;
  to: string;
  conditions: Predicate[];
}

/** What the result of a live query depends on. */
export class ReadSet {
  readonly ids = new Set<string>();
  readonly ranges: ReadRange[] = [];

  isTouchedBy(changes: readonly Change[], keys: KeyMemory): boolean {
    return changes.some(({ table, before, after }) => {
      if (this.ids.has((before ?? after)!.id)) return true;
      return this.ranges.some(
        (range) =>
          range.table === table &&
          ((before !== undefined && isWithin(range, before, keys)) ||
            (after !== undefined && isWithin(range, after, keys))),
      );
    });
  }
}

/** Keys of changed rows; hundreds of live queries ask for the same ones after each change. */
export class KeyMemory {
  private readonly keys = new Map<KeyOf, Map<Document, string>>();

  find(keyOf: KeyOf, document: Document): string {
    let known = this.keys.get(keyOf);
    if (!known) this.keys.set(keyOf, (known = new Map()));
    let key = known.get(document);
    if (key === undefined) known.set(document, (key = keyOf(document)));
    return key;
  }
}

function isWithin(range: ReadRange, document: Document, keys: KeyMemory): boolean {
  if (range.keyOf) {
    const key = keys.find(range.keyOf, document);
    if (key < range.from || key >= range.to) return false;
  }
  try {
    return range.conditions.every((condition) => condition(document.value));
  } catch {
    // A condition that can't be applied to this row fails the query that has it, not the change.
    return true;
  }
}

/** Part of a query's own range, between two positions of a paged list; both are keys of rows. */
interface Part {
  after?: string | undefined;
  until?: string | undefined;
}

/** Once so much was read a page is cut off, though others may follow. */
interface Bounds {
  rows: number;
  bytes: number;
}

const UNBOUNDED: Bounds = { rows: Infinity, bytes: Infinity };

/** Of the call that reads. */
type Reader = Pick<Execution, "reads" | "tally" | "journal">;

/** The rows of one database query, one after the other. */
export class Stream {
  /** Of each row that was looked at, whether or not it passed. */
  readonly keys: string[] = [];
  private readonly left: Bounds;
  private readonly isSearch: boolean;
  private readonly tally: Tally;
  private readonly scan: Scan;
  private readonly range: ReadRange;
  private readonly bounds: { from: string; to: string };
  private readonly isDescending: boolean;
  private readonly steps: (Predicate | { left: number })[];

  constructor(store: Store, query: QueryJson, { reads, tally }: Reader, part: Part = {}, bounds = UNBOUNDED) {
    const { source } = query;
    this.tally = tally;
    this.left = { ...bounds };
    this.isSearch = source.type === "Search";
    tally.add("database queries");
    this.steps = query.operators.map((operator) =>
      "filter" in operator ? compileFilter(operator.filter) : { left: operator.limit },
    );
    const limitAt = this.steps.findIndex((step) => typeof step !== "function");
    // A row that a limit has counted matters even if a later filter drops it.
    const conditions = this.steps.slice(0, limitAt < 0 ? undefined : limitAt) as Predicate[];
    this.isDescending = source.type !== "Search" && source.order === "desc";
    const [tableName, indexName] =
      source.type === "FullTableScan" ? [source.tableName, "by_creation_time"] : splitName(source.indexName);
    const table = store.table(tableName);
    if (source.type === "Search") {
      const search = searchTable(table, indexName, source.filters);
      this.bounds = narrow({ from: "", to: AFTER }, part, false);
      this.scan = new IndexScan(search.index, this.bounds.from, this.bounds.to, false);
      this.range = { table, keyOf: null, from: "", to: "", conditions: [search.matches, ...conditions] };
    } else {
      const own = source.type === "IndexRange" ? boundsOf(table, indexName, source.range) : { from: "", to: AFTER };
      this.bounds = narrow(own, part, this.isDescending);
      this.scan = table.scan(indexName, this.bounds.from, this.bounds.to, this.isDescending);
      const start = this.isDescending ? this.bounds.to : this.bounds.from;
      this.range = { table, keyOf: table.keyFor(indexName), from: start, to: start, conditions };
    }
    reads?.ranges.push(this.range);
  }

  get isCutOff(): boolean {
    return this.left.rows <= 0 || this.left.bytes <= 0;
  }

  next(): Document | undefined {
    for (;;) {
      if (this.steps.some((step) => typeof step !== "function" && step.left === 0)) return undefined;
      if (this.isCutOff) return undefined;
      const document = this.scan.next();
      if (!document) {
        this.extendRange(null);
        return undefined;
      }
      this.left.rows--;
      this.left.bytes -= document.length;
      this.tally.addRead(document.length);
      if (this.isSearch) this.tally.add("search results looked at");
      this.keys.push(this.scan.key!);
      this.extendRange(this.scan.key);
      if (this.passes(document)) return document;
    }
  }

  private passes(document: Document): boolean {
    for (const step of this.steps) {
      if (typeof step !== "function") step.left--;
      else if (!step(document.value)) return false;
    }
    return true;
  }

  private extendRange(key: string | null): void {
    if (this.isDescending) this.range.from = key ?? this.bounds.from;
    else this.range.to = key === null ? this.bounds.to : `${key}\0`;
  }
}

function splitName(indexName: string): [table: string, index: string] {
  const dot = indexName.indexOf(".");
  return [indexName.slice(0, dot), indexName.slice(dot + 1)];
}

function boundsOf(table: Table, indexName: string, range: Bound[]): { from: string; to: string } {
  const fields = table.fieldsOf(indexName);
  let prefix = "";
  let from: string | undefined;
  let to: string | undefined;
  let position = 0;
  for (const { type, fieldPath, value } of range) {
    if (fields[position] !== fieldPath) {
      throw new Error(
        `Index ${table.name}.${indexName} can't be read by "${fieldPath}" here: its order is ${fields.join(", ")}.`,
      );
    }
    const key = prefix + keyOf(valueFromJson(value));
    if (type === "Eq") {
      prefix = key;
      position++;
    } else if (type === "Gt") from = key + AFTER;
    else if (type === "Gte") from = key;
    else if (type === "Lt") to = key;
    else to = key + AFTER;
  }
  return { from: from ?? prefix, to: to ?? prefix + AFTER };
}

function narrow(own: { from: string; to: string }, { after, until }: Part, isDescending: boolean) {
  let { from, to } = own;
  const [low, high] = isDescending
    ? [until, after]
    : [after === undefined ? after : `${after}\0`, until === undefined ? until : `${until}\0`];
  if (low !== undefined && low > from) from = low;
  if (high !== undefined && high < to) to = high;
  return { from, to: to < from ? from : to };
}

export interface PageRequest {
  query: QueryJson;
  cursor: string | null;
  endCursor: string | null;
  pageSize: number;
  maximumRowsRead?: number | null;
  maximumBytesRead?: number | null;
}

const START = "<";
const END = ">";

interface Page {
  rows: Document[];
  isDone: boolean;
  continueCursor: string;
  splitCursor: string | null;
  /** "SplitRequired": so much was looked at that rows may be missing, unless it is read as two pages. */
  pageStatus: "SplitRequired" | null;
}

/**
 * One page of a list. Its end is fixed by `endCursor` or by the journal of an earlier run, whatever the page size
 * says: then rows that come or go change the page's length, and none falls between two pages.
 * `continueCursor` is the next journal. A function that asks the database otherwise than before, as after a change of its
 * caller's role, has no such place: its reader begins anew.
 */
export function readPage(store: Store, request: PageRequest, seal: CursorSeal, reader: Reader): Page {
  const { query, cursor, pageSize } = request;
  const queryHash = createHash("sha256").update(JSON.stringify(query)).digest();
  const start = cursor === null ? START : seal.open(queryHash, cursor);
  const fixedEnd = request.endCursor ?? reader.journal;
  const end = fixedEnd === null ? null : seal.open(queryHash, fixedEnd);
  const page: Page = { rows: [], isDone: false, continueCursor: "", splitCursor: null, pageStatus: null };
  let position = end ?? start;
  if (start !== END) {
    const part = { after: keyAt(start), until: end === null ? undefined : keyAt(end) };
    const bounds = { rows: request.maximumRowsRead ?? Infinity, bytes: request.maximumBytesRead ?? Infinity };
    const stream = new Stream(store, query, reader, part, bounds);
    let isOver = false;
    while (!isOver && (end !== null || page.rows.length < pageSize)) {
      const document = stream.next();
      if (document) page.rows.push(document);
      else isOver = true;
    }
    const { keys, isCutOff } = stream;
    if (isCutOff) page.pageStatus = "SplitRequired";
    if (end === null && isOver && !isCutOff) position = END;
    else if (end === null && keys.length > 0) position = `=${keys.at(-1)}`;
    if (keys.length > 0) page.splitCursor = seal.seal(queryHash, `=${keys[(keys.length - 1) >> 1]}`);
  }
  return { ...page, isDone: position === END, continueCursor: seal.seal(queryHash, position) };
}

function keyAt(position: string): string | undefined {
  return position.startsWith("=") ? position.slice(1) : undefined;
}
