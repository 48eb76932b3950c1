import { randomFillSync } from "node:crypto";
import type { GenericSchema, SchemaDefinition } from "convex/server";
import type { JSONValue, ValidatorJSON } from "convex/values";
import { Document } from "./document";
import { fieldReader } from "./filter";
import { keyOf } from "./keys";
import type { Log, RequestRecord } from "./log";
import { SortedIndex } from "./sorted-index";
import { compileValidator, type Check } from "./validate";

export type Schema = SchemaDefinition<GenericSchema, boolean>;

export interface SearchDefinition {
  searchField: string;
  filterFields: string[];
}

/** What the package tells about a table when it is deployed; its own types leave the method out. */
interface TableDefinition {
  indexes: { indexDescriptor: string; fields: string[] }[];
  searchIndexes: (SearchDefinition & { indexDescriptor: string })[];
  documentType: ValidatorJSON;
}

export interface Change {
  table: Table;
  before: Document | undefined;
  after: Document | undefined;
}

const MAX_DOCUMENT_BYTES = 1 << 20;
const systemTables = ["_storage", "_scheduled_functions", "_crons"];

/** The documents of one table, read from the log when first needed; each index is built when first used. */
export class Table {
  readonly documents = new Map<string, Document>();
  readonly searches = new Map<string, SearchDefinition>();
  private readonly indexFields = new Map<string, string[]>([
    ["by_creation_time", []],
    ["by_id", ["_id"]],
  ]);
  private readonly indexes = new Map<string, SortedIndex>();
  readonly name: string;
  readonly number: number;
  readonly check: Check | undefined;
  private nextRow = 1;

  constructor(
    name: string,
    number: number,
    check: Check | undefined,
    definition: TableDefinition | undefined,
    documents: Iterable<Document>,
  ) {
    this.name = name;
    this.number = number;
    this.check = check;
    for (const { indexDescriptor, fields } of definition?.indexes ?? []) this.indexFields.set(indexDescriptor, fields);
    for (const search of definition?.searchIndexes ?? []) this.searches.set(search.indexDescriptor, search);
    for (const document of documents) {
      this.documents.set(document.id, document);
      this.nextRow = document.row + 1;
    }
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
      index = new SortedIndex((document) => {
        let key = "";
        for (const read of readers) key += keyOf(read(document.value));
        return key;
      }, this.documents.values());
      this.indexes.set(name, index);
    }
    return index;
  }

  takeRow(): number {
    return this.nextRow++;
  }

  apply(before: Document | undefined, after: Document | undefined): void {
    if (after) this.documents.set(after.id, after);
    else this.documents.delete(before!.id);
    for (const index of this.indexes.values()) {
      if (before && after) index.replace(before, after);
      else if (before) index.remove(before);
      else index.add(after!);
    }
  }
}

/** All documents in memory, with the changes of the one running transaction, which can be taken back. */
export class Store {
  /** Off only while rows of an earlier version are being changed. */
  checksRows = true;
  private readonly tables = new Map<string, Table>();
  private readonly numbers = new Map<number, string>();
  private changes: Change[] = [];
  private lastCreation: number;
  private readonly log: Log;
  private readonly schema: Schema | undefined;

  constructor(log: Log, schema: Schema | undefined) {
    this.log = log;
    this.schema = schema;
    this.addTables([...systemTables, ...Object.keys(schema?.tables ?? {})]);
    this.lastCreation = Number(log.lastTimestamp / 1_000_000n);
  }

  get timestamp(): bigint {
    return this.log.lastTimestamp;
  }

  table(name: string): Table {
    const known = this.tables.get(name);
    if (known) return known;
    const definition = this.definition(name);
    if (!definition && this.schema && !systemTables.includes(name)) throw new Error(`Table "${name}" not found.`);
    if (!this.log.tableNumbers.has(name)) this.addTables([name]);
    const number = this.log.tableNumbers.get(name)!;
    const isIdOf = (id: string, table: string) => this.tableOf(id) === table;
    const check =
      definition && this.schema?.schemaValidation ? compileValidator(definition.documentType, isIdOf) : undefined;
    const table = new Table(name, number, check, definition, this.log.documents(number));
    this.tables.set(name, table);
    return table;
  }

  private definition(name: string): TableDefinition | undefined {
    return (this.schema?.tables[name] as { export(): TableDefinition } | undefined)?.export();
  }

  /** What the rows of each table must fit. */
  *validators(): Generator<[name: string, validator: ValidatorJSON]> {
    if (!this.schema?.schemaValidation) return;
    for (const name in this.schema.tables) yield [name, this.definition(name)!.documentType];
  }

  /** The table that an id belongs to, or undefined for a text that is no id. */
  tableOf(id: string): string | undefined {
    return /^[0-9a-z]{27}$/.test(id) ? this.numbers.get(Number.parseInt(id.slice(0, 3), 36)) : undefined;
  }

  get(id: string): Document | undefined {
    const name = this.tableOf(id);
    return name === undefined ? undefined : this.table(name).documents.get(id);
  }

  insert(tableName: string, value: Record<string, JSONValue>): string {
    const table = this.table(tableName);
    const id = table.number.toString(36).padStart(3, "0") + randomText();
    // Later rows come later in every list, also when many are inserted within one millisecond.
    this.lastCreation = Math.max(Date.now(), this.lastCreation + 0.001);
    this.write(table, undefined, this.makeDocument(table, id, table.takeRow(), this.lastCreation, value));
    return id;
  }

  replace(table: Table, before: Document, value: Record<string, JSONValue>): void {
    const creation = before.value._creationTime as number;
    this.write(table, before, this.makeDocument(table, before.id, before.row, creation, value));
  }

  remove(table: Table, before: Document): void {
    this.write(table, before, undefined);
  }

  private addTables(names: string[]): void {
    this.log.addTables(names);
    for (const [name, number] of this.log.tableNumbers) this.numbers.set(number, name);
  }

  savepoint(): number {
    return this.changes.length;
  }

  rollback(savepoint = 0): void {
    for (const { table, before, after } of this.changes.splice(savepoint).reverse()) table.apply(after, before);
  }

  /** Makes the changes last and tells them, each row once. Nothing is written when nothing changed. */
  commit(request?: RequestRecord): Change[] {
    const merged = new Map<string, Change>();
    for (const { table, before, after } of this.changes) {
      const id = (before ?? after)!.id;
      merged.set(id, { table, before: merged.has(id) ? merged.get(id)!.before : before, after });
    }
    const changes = [...merged.values()].filter(({ before, after }) => before || after);
    if (changes.length > 0) {
      // Never before the newest row: after a restart new rows must come later than it, even if the clock was set back.
      const now = BigInt(Math.ceil(Math.max(Date.now(), this.lastCreation))) * 1_000_000n;
      const timestamp = now > this.timestamp ? now : this.timestamp + 1n;
      const logged = changes.map(({ table, before, after }) => ({ table: table.number, before, after }));
      this.log.commit(timestamp, logged, request);
    }
    this.changes = [];
    return changes;
  }

  private write(table: Table, before: Document | undefined, after: Document | undefined): void {
    table.apply(before, after);
    this.changes.push({ table, before, after });
  }

  private makeDocument(table: Table, id: string, row: number, creation: number, value: Record<string, JSONValue>) {
    const { _id, _creationTime, ...fields } = value;
    if ((_id !== undefined && _id !== id) || (_creationTime !== undefined && _creationTime !== creation)) {
      throw new Error("The fields _id and _creationTime can't be changed.");
    }
    for (const name in fields) {
      if (name.startsWith("_")) throw new Error(`The field name "${name}" is reserved: it begins with an underscore.`);
    }
    const document = new Document(id, row, JSON.stringify({ _creationTime: creation, _id: id, ...fields }));
    if (document.text.length > MAX_DOCUMENT_BYTES) {
      throw new Error(`A document of "${table.name}" is larger than 1 MiB.`);
    }
    if (table.check && this.checksRows) {
      const { _id: _1, _creationTime: _2, ...rest } = document.value;
      const problem = table.check(rest, "Document");
      if (problem) throw new Error(`A document doesn't fit the schema of "${table.name}". ${problem}`);
    }
    return document;
  }
}

const pool = new Uint8Array(6000);
let used = pool.length;

function randomText(): string {
  if (used === pool.length) {
    randomFillSync(pool);
    used = 0;
  }
  let text = "";
  for (const end = used + 24; used < end; used++) text += "0123456789abcdefghjkmnpqrstvwxyz"[pool[used]! & 31];
  return text;
}
