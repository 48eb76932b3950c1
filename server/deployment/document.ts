import { jsonToConvex, type JSONValue } from "convex/values";
import type { Fields } from "./filter";
import type { Memory } from "./memory";

/** Where the rows of a table lie on the disk. */
export interface Shelf {
  readonly memory: Memory;
  read(row: number): string;
  /** Called when the row's memory is needed for another row. */
  drop(document: Document): void;
}

/** One version of a row; a change makes a new one. What it holds may leave memory and comes back when it is asked for. */
export class Document {
  readonly id: string;
  /** Number of the row in the log. */
  readonly row: number;
  /** The length of its text, whether or not that is in memory. */
  readonly length: number;
  /** Whether a query has asked for the row since `Memory` looked last. */
  isUsed = true;
  /** Place in `Memory`, or -1. */
  slot = -1;
  /** Set while the disk holds this very version. */
  private shelf: Shelf | null = null;
  /** The row as the functions' JSON, kept since most reads hand it on as it is. */
  private json: string | undefined;
  private parsed: Fields | undefined;

  constructor(id: string, row: number, json: string) {
    this.id = id;
    this.row = row;
    this.length = json.length;
    this.json = json;
  }

  get text(): string {
    const text = this.json ?? this.recall();
    this.isUsed = true;
    return text;
  }

  /** Shared by all readers: copy before handing it to a function. */
  get value(): Fields {
    if (this.parsed) {
      this.isUsed = true;
      return this.parsed;
    }
    const value = parseValue(this.text) as Fields;
    if (this.json !== undefined) this.parsed = value;
    return value;
  }

  get isStored(): boolean {
    return this.shelf !== null;
  }

  /** Called when the disk has this version. */
  store(shelf: Shelf): void {
    this.shelf = shelf;
    shelf.memory.add(this);
  }

  /** For rows that were read before any query asked: only their text stays, and only if there is room. */
  rest(shelf: Shelf): void {
    this.isUsed = false;
    this.parsed = undefined;
    if (shelf.memory.hasRoomFor(this)) this.store(shelf);
    else {
      this.shelf = shelf;
      this.json = undefined;
    }
  }

  /** The disk will soon have a later version, but the listeners of this change still compare with the old one. */
  release(): void {
    if (!this.shelf) return;
    const { text } = this;
    this.shelf.memory.remove(this);
    this.json = text;
    this.shelf = null;
  }

  /** Bytes that it takes in memory, roughly: the text, and twice as much once it has been read. */
  get weight(): number {
    return 3 * (this.json?.length ?? 0);
  }

  forget(): void {
    this.json = undefined;
    this.parsed = undefined;
    this.shelf?.drop(this);
  }

  /** Most rows are asked for only once, so a row stays in memory from the second time on. */
  private recall(): string {
    const shelf = this.shelf!;
    const text = shelf.read(this.row);
    if (this.isUsed) {
      this.json = text;
      shelf.memory.add(this);
    }
    return text;
  }
}

/** Values that JSON lacks stand in objects with a `$` name; texts without one need no second pass. */
export function parseValue(text: string) {
  const json = JSON.parse(text) as JSONValue;
  return text.includes('{"$') ? jsonToConvex(json) : json;
}
