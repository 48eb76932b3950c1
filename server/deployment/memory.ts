import type { Document } from "./document";

/**
 * Keeps the rows in memory that are in use, up to a limit; others are read from the disk when a query asks for them. It
 * goes round the rows and drops those that no query has asked for since the last round.
 */
export class Memory {
  private readonly rows: Document[] = [];
  private readonly limit: number;
  private weight = 0;
  private hand = 0;

  constructor(limit: number) {
    this.limit = limit;
  }

  /** A row that no query has asked for yet pushes no other out. */
  hasRoomFor(document: Document): boolean {
    return this.weight + document.weight < this.limit / 2;
  }

  add(document: Document): void {
    if (document.slot >= 0) return;
    document.slot = this.rows.length;
    this.rows.push(document);
    this.weight += document.weight;
    while (this.weight > this.limit) this.step();
  }

  remove(document: Document): void {
    if (document.slot < 0) return;
    this.weight -= document.weight;
    const last = this.rows.pop()!;
    if (last !== document) {
      this.rows[document.slot] = last;
      last.slot = document.slot;
    }
    document.slot = -1;
  }

  private step(): void {
    if (this.hand >= this.rows.length) this.hand = 0;
    const document = this.rows[this.hand]!;
    if (document.isUsed) {
      document.isUsed = false;
      this.hand++;
    } else {
      this.remove(document);
      document.forget();
    }
  }
}

const MOST_LATELY = 20_000;

/** Row numbers that were read lately, though the rows aren't kept. */
export class LatelyRead {
  private newer = new Set<number>();
  private older = new Set<number>();

  /** Notes the row if it wasn't there. */
  has(row: number): boolean {
    if (this.newer.has(row) || this.older.has(row)) return true;
    this.newer.add(row);
    if (this.newer.size === MOST_LATELY) {
      this.older = this.newer;
      this.newer = new Set();
    }
    return false;
  }
}
