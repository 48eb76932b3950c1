import { AFTER, bytesOf, keyFrom } from "./keys";
import type { Log } from "./log";
import { IndexScan, type SortedIndex } from "./sorted-index";

/** An index whose keys lie on the disk. */
export interface StoredIndex {
  readonly id: number;
  readonly table: number;
  readonly name: string;
  /** Has the keys of all rows. */
  isWhole: boolean;
}

export interface Entry {
  key: string;
  row: number;
}

/** What a commit changes in one of them; a key that stays needs nothing. */
export interface KeyChange {
  index: StoredIndex;
  from: string | undefined;
  to: string | undefined;
}

type Connection = Pick<Log, "prepare" | "execute" | "inTransaction" | "inLightTransaction">;

const EMPTY: StoredIndex[] = [];

/**
 * The keys of large tables' indexes, in the same file as the rows and changed by the same commits: so a start can answer
 * before it has read the rows. All of it can be made anew from them.
 */
export class StoredIndexes {
  /**
   * Holds while each commit since they were made has changed them, too. Earlier versions know nothing of them: then the
   * time of the last commit isn't the one noted here.
   */
  isCurrent: boolean;
  private readonly log: Connection;
  private readonly byTable = new Map<number, StoredIndex[]>();

  constructor(log: Connection) {
    this.log = log;
    this.isCurrent = this.exists && log.prepare("SELECT 1 FROM state WHERE indexed = timestamp").get() !== undefined;
  }

  private get exists(): boolean {
    return this.log.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'indexes'").get() !== undefined;
  }

  /** Takes over what is whole and sorted as this version sorts it; the others go. */
  open(fieldsOf: (table: number, name: string) => string | undefined): void {
    if (!this.isCurrent) return;
    const rows = this.log.prepare('SELECT id, "table", name, fields, isWhole FROM indexes').all() as unknown as (Omit<
      StoredIndex,
      "isWhole"
    > & { fields: string; isWhole: number })[];
    const unfit = rows.filter(({ table, name, fields, isWhole }) => !isWhole || fieldsOf(table, name) !== fields);
    try {
      if (unfit.length > 0) this.log.inTransaction(() => this.drop(unfit.map(({ id }) => id)));
    } catch (error) {
      // Left there, they would be taken for current once a version that sorts like them comes back.
      console.error("Old indexes couldn't be removed.", error);
      this.distrust();
      return;
    }
    for (const row of rows) {
      if (!unfit.includes(row)) this.add({ id: row.id, table: row.table, name: row.name, isWhole: true });
    }
  }

  of(table: number): readonly StoredIndex[] {
    return this.byTable.get(table) ?? EMPTY;
  }

  /** With the keys of all rows. */
  find(table: number, name: string): StoredIndex | undefined {
    return this.of(table).find((index) => index.isWhole && index.name === name);
  }

  /** From now on commits change it. Keys of the rows that are there already follow by `fill`. */
  begin(table: number, name: string, fields: string): StoredIndex {
    let id = 0;
    this.log.inTransaction(() => {
      if (!this.isCurrent) this.beginAnew();
      const insert = 'INSERT INTO indexes ("table", name, fields, isWhole) VALUES (?, ?, ?, 0) RETURNING id';
      ({ id } = this.log.prepare(insert).get(table, name, fields) as { id: number });
      this.log.execute(`CREATE TABLE keys${id} (key BLOB PRIMARY KEY, row INTEGER NOT NULL) WITHOUT ROWID`);
    });
    this.isCurrent = true;
    const index = { id, table, name, isWhole: false };
    this.add(index);
    return index;
  }

  fill(index: StoredIndex, entries: Iterable<Entry>, isLast: boolean): void {
    this.log.inLightTransaction(() => {
      for (const { key, row } of entries) this.put(index, key, row);
      if (isLast) this.log.prepare("UPDATE indexes SET isWhole = 1 WHERE id = ?").run(index.id);
    });
    index.isWhole = isLast;
  }

  /** The keys no longer fit the rows: another program has changed these. */
  distrust(): void {
    this.isCurrent = false;
    this.byTable.clear();
  }

  /** Part of a commit. */
  change({ index, from, to }: KeyChange, row: number): void {
    if (from !== undefined) this.log.prepare(`DELETE FROM keys${index.id} WHERE key = ?`).run(bytesOf(from));
    if (to !== undefined) this.put(index, to, row);
  }

  /** Up to so many entries from key `from` (included) to key `to` (excluded), or the last ones of them backwards. */
  read({ id }: StoredIndex, from: string, to: string, isDescending: boolean, count: number): Entry[] {
    const order = isDescending ? "DESC" : "ASC";
    const sql = `SELECT key, row FROM keys${id} WHERE key >= ? AND key < ? ORDER BY key ${order} LIMIT ?`;
    // An empty text would arrive as NULL. No key begins with a zero.
    const rows = this.log.prepare(sql).all(bytesOf(from || "\0"), bytesOf(to || "\0"), count);
    return (rows as { key: Uint8Array; row: number }[]).map(({ key, row }) => ({ key: keyFrom(key), row }));
  }

  private put({ id }: StoredIndex, key: string, row: number): void {
    this.log.prepare(`INSERT OR REPLACE INTO keys${id} VALUES (?, ?)`).run(bytesOf(key), row);
  }

  private add(index: StoredIndex): void {
    this.byTable.set(index.table, [...this.of(index.table), index]);
  }

  private beginAnew(): void {
    if (this.exists) {
      const rows = this.log.prepare("SELECT id FROM indexes").all() as { id: number }[];
      this.drop(rows.map(({ id }) => id));
    } else {
      this.log.execute(`CREATE TABLE indexes (id INTEGER PRIMARY KEY AUTOINCREMENT, "table" INTEGER NOT NULL,
        name TEXT NOT NULL, fields TEXT NOT NULL, isWhole INTEGER NOT NULL)`);
      this.log.execute("ALTER TABLE state ADD COLUMN indexed TEXT");
    }
    this.log.execute("UPDATE state SET indexed = timestamp");
  }

  private drop(ids: number[]): void {
    for (const id of ids) {
      this.log.execute(`DROP TABLE keys${id}`);
      this.log.prepare("DELETE FROM indexes WHERE id = ?").run(id);
    }
  }
}

/** Entries that are written while others wait. */
const PART = 2000;

/** Brings all keys of an index to the disk, some each time. Commits between them change what is there already. */
export function* storeKeys(indexes: StoredIndexes, stored: StoredIndex, index: SortedIndex): Generator<void, void> {
  const scan = new IndexScan(index, "", AFTER, false);
  for (;;) {
    const entries: Entry[] = [];
    let document = scan.next();
    for (; document; document = entries.length < PART ? scan.next() : undefined)
      entries.push({ key: scan.key!, row: document.row });
    indexes.fill(stored, entries, entries.length < PART);
    if (stored.isWhole) return;
    yield;
  }
}
