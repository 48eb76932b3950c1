import type { Document } from "./document";
import { IndexScan, SortedIndex, type KeyOf } from "./sorted-index";

/** What the running transaction has changed in a table whose rows lie on the disk. */
export class Draft {
  private readonly rows = new Map<string, Document | null>();
  private readonly indexes = new Map<KeyOf, SortedIndex>();

  get isEmpty(): boolean {
    return this.rows.size === 0;
  }

  /** Null for a row that is gone, undefined for one that is as the disk has it. */
  get(id: string): Document | null | undefined {
    return this.rows.get(id);
  }

  documents(): Document[] {
    return [...this.rows.values()].filter((document) => document !== null);
  }

  change(id: string, after: Document | undefined): void {
    const known = this.rows.get(id);
    for (const index of this.indexes.values())
      index.change(known ? index.keyOf(known) : undefined, after && index.keyOf(after), after);
    this.rows.set(id, after ?? null);
  }

  scan(keyOf: KeyOf, from: string, to: string, isDescending: boolean): IndexScan {
    let index = this.indexes.get(keyOf);
    if (!index) {
      this.indexes.set(keyOf, (index = new SortedIndex(keyOf, this.documents())));
    }
    return new IndexScan(index, from, to, isDescending);
  }

  clear(): void {
    this.rows.clear();
    this.indexes.clear();
  }
}
