import type { Document } from "./document";
import type { Draft } from "./draft";
import type { KeyOf, Scan } from "./sorted-index";
import type { Entry } from "./stored-indexes";

/** Most queries want a page or less; a query that reads on gets more at a time. */
const FIRST = 32;
const MOST = 1024;

interface Source {
  keyOf: KeyOf;
  draft: Draft;
  read(from: string, to: string, isDescending: boolean, count: number): Entry[];
  rowOf(entry: Entry): Document;
}

/** The same walk as `IndexScan`, by an index on the disk and what the running transaction has changed. */
export class StoredScan implements Scan {
  key: string | null = null;
  private entries: Entry[] = [];
  private position = 0;
  private count = FIRST;
  private isAtEnd = false;
  /** Of the entry that was read last. */
  private lastKey: string | null = null;
  private readonly source: Source;
  private readonly from: string;
  private readonly to: string;
  private readonly isDescending: boolean;

  constructor(source: Source, from: string, to: string, isDescending: boolean) {
    this.source = source;
    this.from = from;
    this.to = to;
    this.isDescending = isDescending;
  }

  next(): Document | undefined {
    const entry = this.nextEntry();
    const drafted = this.source.draft.isEmpty ? undefined : this.nextDrafted();
    if (drafted && (!entry || drafted.key < entry.key !== this.isDescending)) {
      this.key = drafted.key;
      return drafted.document;
    }
    if (!entry) return undefined;
    this.position++;
    this.key = entry.key;
    return this.source.rowOf(entry);
  }

  /** Stays the next one until it is taken. */
  private nextEntry(): Entry | undefined {
    for (;;) {
      const entry = this.entries[this.position];
      if (entry && this.source.draft.get(idIn(entry.key)) === undefined) return entry;
      if (entry) this.position++;
      else if (this.isAtEnd) return undefined;
      else this.readOn();
    }
  }

  private readOn(): void {
    this.entries = this.source.read(...this.rest(this.lastKey), this.isDescending, this.count);
    this.position = 0;
    this.isAtEnd = this.entries.length < this.count;
    this.count = Math.min(2 * this.count, MOST);
    this.lastKey = this.entries.at(-1)?.key ?? this.lastKey;
  }

  private nextDrafted(): { key: string; document: Document } | undefined {
    const { draft, keyOf } = this.source;
    const scan = draft.scan(keyOf, ...this.rest(this.key), this.isDescending);
    const document = scan.next();
    return document && { key: scan.key!, document };
  }

  /** What follows a key. */
  private rest(key: string | null): [from: string, to: string] {
    if (key === null) return [this.from, this.to];
    return this.isDescending ? [this.from, key] : [`${key}\0`, this.to];
  }
}

/** Each key ends with the row's id. */
export function idIn(key: string): string {
  return key.slice(-28, -1);
}
