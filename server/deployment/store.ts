import { Buffer } from "node:buffer";
import { randomFillSync } from "node:crypto";
import type { GenericSchema, SchemaDefinition } from "convex/server";
import type { JSONValue, ValidatorJSON } from "convex/values";
import { Document } from "./document";
import { Loader, NotLoaded } from "./loader";
import type { Log, RequestRecord } from "./log";
import { Memory } from "./memory";
import { isSmall, Table, type TableDefinition } from "./table";
import { compileValidator } from "./validate";
import { faultOf, ROW_LEVELS } from "./value-limits";

export type Schema = SchemaDefinition<GenericSchema, boolean>;

export interface Change {
  table: Table;
  before: Document | undefined;
  after: Document | undefined;
}

/** A change of the running transaction. */
interface Step extends Change {
  /** The disk has the version before. */
  wasStored: boolean;
}

/** What a hosted deployment takes. */
const MAX_DOCUMENT_BYTES = 1 << 20;
/** For the rows that stay in memory: some 20,000 loans with all that belongs to them. */
const MEMORY_BYTES = 256 << 20;
const systemTables = ["_storage", "_scheduled_functions", "_crons"];

/** All tables, with the changes of the one running transaction, which can be taken back. */
export class Store {
  /** Off only while rows of an earlier version are being changed. */
  checksRows = true;
  private readonly tables = new Map<string, Table>();
  private readonly numbers = new Map<number, string>();
  readonly memory: Memory;
  readonly log: Log;
  readonly loader = new Loader();
  private changes: Step[] = [];
  /** Tables that the running transaction has changed, be it taken back since. */
  private readonly written = new Set<Table>();
  private lastCreation: number;
  private readonly schema: Schema | undefined;

  constructor(log: Log, schema: Schema | undefined, memoryBytes = MEMORY_BYTES) {
    this.log = log;
    this.schema = schema;
    this.memory = new Memory(memoryBytes);
    this.addTables([...systemTables, ...Object.keys(schema?.tables ?? {})]);
    this.lastCreation = Number(log.lastTimestamp / 1_000_000n);
    log.indexes.open((number, index) => this.sortingOf(number, index));
  }

  get timestamp(): bigint {
    return this.log.lastTimestamp;
  }

  /** Small tables are read when first needed; for a large one whose indexes the disk lacks the caller has to wait. */
  table(name: string): Table {
    const table = this.define(name);
    if (table.isLoaded) return table;
    if (table.isSmall || systemTables.includes(name)) {
      table.load();
      table.isLoaded = true;
    } else if (!table.isStored) throw new NotLoaded(table, this.loader.want(table));
    return table;
  }

  /** The table whether or not its rows are there. */
  define(name: string): Table {
    const known = this.tables.get(name);
    if (known) return known;
    const definition = this.definition(name);
    if (!definition && this.schema && !systemTables.includes(name)) throw new Error(`Table "${name}" not found.`);
    if (!this.log.tableNumbers.has(name)) this.addTables([name]);
    const number = this.log.tableNumbers.get(name)!;
    const isIdOf = (id: string, table: string) => this.tableOf(id) === table;
    const check =
      definition && this.schema?.schemaValidation ? compileValidator(definition.documentType, isIdOf) : undefined;
    const table = new Table({ name, number }, definition, check, this);
    this.tables.set(name, table);
    return table;
  }

  /** Reads large tables before a caller has to wait for them. */
  loadAhead(): void {
    for (const [name, number] of this.log.tableNumbers) {
      if (isSmall(this.log.lastRow(number)) || !(name in (this.schema?.tables ?? {}))) continue;
      const table = this.define(name);
      if (!table.isLoaded && table.isWorthLoading) this.loader.add(table);
    }
  }

  /** To be called before the log is closed. */
  close(): void {
    this.loader.close();
  }

  /** What the keys of an index are made of, as text. */
  private sortingOf(number: number, index: string): string | undefined {
    const name = this.numbers.get(number)!;
    if (this.schema && !(name in this.schema.tables)) return undefined;
    const table = this.define(name);
    return table.hasIndex(index) ? JSON.stringify(table.fieldsOf(index)) : undefined;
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
    return name === undefined ? undefined : this.table(name).get(id);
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

  /** Bytes of each row that was written after a savepoint. */
  writtenSince(savepoint: number): number[] {
    return this.changes.slice(savepoint).map(({ before, after }) => (after ?? before)!.length);
  }

  rollback(savepoint = 0): void {
    for (const { table, before, after, wasStored } of this.changes.splice(savepoint).reverse()) {
      table.apply(after, before);
      if (wasStored) before!.store(table);
    }
    if (savepoint === 0) this.endDrafts();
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
      const logged = changes.map(({ table, before, after }) => {
        return { table: table.number, before, after, keys: table.keyChanges(before, after) };
      });
      this.log.commit(timestamp, logged, request);
    }
    for (const { table, before, after } of changes) {
      table.settle(before, after);
      after?.store(table);
    }
    for (const table of this.written) if (table.isLoaded && table.lacksKeys) this.loader.add(table);
    this.changes = [];
    this.endDrafts();
    return changes;
  }

  private endDrafts(): void {
    for (const table of this.written) table.endDraft();
    this.written.clear();
  }

  private write(table: Table, before: Document | undefined, after: Document | undefined): void {
    table.apply(before, after);
    this.written.add(table);
    this.changes.push({ table, before, after, wasStored: before?.isStored ?? false });
    before?.release();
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
    // The arguments of a job may be as long as those of a call.
    if (!systemTables.includes(table.name)) {
      const isLarge = Buffer.byteLength(document.text) > MAX_DOCUMENT_BYTES;
      const fault = isLarge ? "is larger than 1 MiB" : faultOf(document.text, ROW_LEVELS);
      if (fault) throw new Error(`A document of "${table.name}" ${fault}.`);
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
