import type { Document } from "./document";

/** The place of a row in an index. Each index has one function for as long as the deployment runs. */
export type KeyOf = (document: Document) => string;

/** The rows of an index one after the other, while they may change. */
export interface Scan {
  /** Key of the document returned last. */
  readonly key: string | null;
  next(): Document | undefined;
}

const BLOCK_SIZE = 256;

interface Block {
  keys: string[];
  documents: Document[];
}

/** Documents in the order of their keys. Blocks keep an insertion cheap when a table has many thousand rows. */
export class SortedIndex {
  blocks: Block[] = [{ keys: [], documents: [] }];
  /** Counts the changes, so that a scan notices when its place may have moved. */
  version = 0;
  readonly keyOf: KeyOf;

  constructor(keyOf: KeyOf, documents: Iterable<Document> = []) {
    this.keyOf = keyOf;
    const entries = Array.from(documents, (document) => ({ key: keyOf(document), document }));
    entries.sort((a, b) => (a.key < b.key ? -1 : 1));
    for (let start = 0; start < entries.length; start += BLOCK_SIZE / 2) {
      const part = entries.slice(start, start + BLOCK_SIZE / 2);
      this.blocks[start / (BLOCK_SIZE / 2)] = {
        keys: part.map((entry) => entry.key),
        documents: part.map((entry) => entry.document),
      };
    }
  }

  has(key: string): boolean {
    const [block, offset] = this.locate(key);
    return this.blocks[block]?.keys[offset] === key;
  }

  /** Puts a document in its new place; without a new key it goes. */
  change(from: string | undefined, to: string | undefined, document: Document | undefined): void {
    if (from !== undefined && from === to) {
      const [block, offset] = this.locate(from);
      this.blocks[block]!.documents[offset] = document!;
      return;
    }
    if (from !== undefined) this.remove(from);
    if (to !== undefined) this.add(to, document!);
    this.version++;
  }

  private add(key: string, document: Document): void {
    const place = this.locate(key);
    // A key between two blocks belongs to the end of the first, which may still have room.
    const [block, offset] = place[1] === 0 && place[0] > 0 ? [place[0] - 1, Infinity] : place;
    const target = this.blocks[block]!;
    target.keys.splice(offset, 0, key);
    target.documents.splice(offset, 0, document);
    if (target.keys.length > BLOCK_SIZE) this.split(block);
  }

  private remove(key: string): void {
    const [blockIndex, offset] = this.locate(key);
    const block = this.blocks[blockIndex];
    if (block?.keys[offset] !== key) throw new Error("The index has lost a document.");
    block.keys.splice(offset, 1);
    block.documents.splice(offset, 1);
    if (block.keys.length === 0 && this.blocks.length > 1) this.blocks.splice(blockIndex, 1);
  }

  /** Block and offset of the first key that is not below the given one. */
  locate(key: string): [block: number, offset: number] {
    const block = lowerBound(this.blocks.length, (index) => (this.blocks[index]!.keys.at(-1) ?? "") < key);
    const keys = this.blocks[block]?.keys;
    return [block, keys ? lowerBound(keys.length, (index) => keys[index]! < key) : 0];
  }

  private split(index: number): void {
    const { keys, documents } = this.blocks[index]!;
    // Rows mostly arrive in ascending order; then the first block stays well filled.
    const half = index === this.blocks.length - 1 ? BLOCK_SIZE - 16 : BLOCK_SIZE / 2;
    this.blocks.splice(index + 1, 0, { keys: keys.splice(half), documents: documents.splice(half) });
  }
}

function lowerBound(length: number, isBelow: (index: number) => boolean): number {
  let low = 0;
  let high = length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (isBelow(middle)) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Walks an index from key `from` (included) to key `to` (excluded), or back, while documents may change meanwhile. */
export class IndexScan implements Scan {
  key: string | null = null;
  private block = 0;
  private offset = 0;
  private version = -1;
  private readonly index: SortedIndex;
  private readonly from: string;
  private readonly to: string;
  private readonly descending: boolean;

  constructor(index: SortedIndex, from: string, to: string, descending: boolean) {
    this.index = index;
    this.from = from;
    this.to = to;
    this.descending = descending;
  }

  next(): Document | undefined {
    const { blocks } = this.index;
    if (this.version !== this.index.version) this.seek();
    else if (this.descending) this.offset--;
    else this.offset++;
    if (this.descending) {
      while (this.offset < 0 && this.block > 0) this.offset = blocks[--this.block]!.keys.length - 1;
    } else if (this.offset >= (blocks[this.block]?.keys.length ?? 0)) {
      this.block++;
      this.offset = 0;
    }
    const block = blocks[this.block];
    const key = block?.keys[this.offset];
    if (block === undefined || key === undefined || (this.descending ? key < this.from : key >= this.to)) {
      this.version = -1;
      return undefined;
    }
    this.key = key;
    return block.documents[this.offset];
  }

  private seek(): void {
    const start = this.descending ? (this.key ?? this.to) : this.key === null ? this.from : `${this.key}\0`;
    [this.block, this.offset] = this.index.locate(start);
    if (this.descending) this.offset--;
    this.version = this.index.version;
  }
}
