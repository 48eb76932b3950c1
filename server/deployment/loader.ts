import { setImmediate as nextTurn } from "node:timers/promises";
import type { Table } from "./table";

/** The longest time that one part of a table is read while callers wait. */
const PART_MS = 4;

/** The table or its indexes aren't loaded yet: the caller has to try again once they are. */
export class NotLoaded extends Error {
  readonly loading: Promise<void>;

  constructor(table: Table, loading: Promise<void>) {
    super(`The table "${table.name}" is still being read.`);
    this.loading = loading;
  }
}

interface Wish {
  loading: Promise<void>;
  settle: (error?: unknown) => void;
}

/**
 * Reads large tables in short parts: first those that a caller waits for, and small ones before large ones. Then it
 * writes the keys of their indexes to the disk, so that the next start needn't wait for them.
 */
export class Loader {
  /** Runs a task between two transactions. */
  alone: (task: () => void, isJob: boolean) => Promise<void> = async (task) => task();
  private readonly tables = new Set<Table>();
  private readonly wishes = new Map<Table, Wish>();
  private isRunning = false;

  add(table: Table): void {
    this.tables.add(table);
    if (!this.isRunning) void this.run();
  }

  want(table: Table): Promise<void> {
    let wish = this.wishes.get(table);
    if (!wish) this.wishes.set(table, (wish = makeWish()));
    this.add(table);
    return wish.loading;
  }

  /** Stops reading. Callers that wait learn from their next call that the deployment has ended. */
  close(): void {
    this.tables.clear();
    for (const { settle } of this.wishes.values()) settle();
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    for (let table = this.next(); table; table = this.next()) {
      try {
        await this.goOn(table);
      } catch (error) {
        if (!this.tables.has(table)) break;
        console.error(`The table "${table.name}" couldn't be read.`, error);
        this.end(table, error);
      }
      await nextTurn();
    }
    this.isRunning = false;
  }

  private async goOn(table: Table): Promise<void> {
    if (!table.isFilled) return table.load(performance.now() + PART_MS);
    if (!table.isLoaded || this.wishes.has(table)) {
      await this.alone(() => (table.isLoaded = true), false);
      this.wishes.get(table)?.settle();
      this.wishes.delete(table);
    }
    await this.alone(() => {
      try {
        // A caller may have begun to wait for this table since.
        if (table.storeSomeKeys() || this.wishes.has(table)) return;
        table.unload();
      } catch (error) {
        console.error(`The indexes of "${table.name}" couldn't be stored. The next start reads its rows again.`, error);
        table.storesKeys = false;
      }
      this.tables.delete(table);
    }, true);
  }

  private next(): Table | undefined {
    const rank = (table: Table) =>
      table.lastRow + (this.wishes.has(table) ? 0 : table.isLoaded ? 2 : 1) * (Number.MAX_SAFE_INTEGER / 4);
    return [...this.tables].sort((a, b) => rank(a) - rank(b))[0];
  }

  private end(table: Table, error?: unknown): void {
    this.tables.delete(table);
    this.wishes.get(table)?.settle(error);
    this.wishes.delete(table);
  }
}

function makeWish(): Wish {
  let settle: Wish["settle"] = () => {};
  const loading = new Promise<void>((resolve, reject) => {
    settle = (error) => (error === undefined ? resolve() : reject(error as Error));
  });
  // The caller that asked may have gone.
  loading.catch(() => {});
  return { loading, settle };
}
