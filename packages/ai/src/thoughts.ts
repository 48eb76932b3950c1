import type { ModelPiece } from "./model";

type Piece = Extract<ModelPiece, { text: string }>;

/**
 * The marks between which open models think, where their server doesn't separate thoughts from text. Case doesn't
 * matter.
 */
const MARKS = [
  ["<think>", "</think>"],
  ["<thinking>", "</thinking>"],
  ["[think]", "[/think]"],
] as const;

/** Parts a text from the thoughts in it. */
export class Thoughts {
  /** The mark that ends the current thought. */
  #end: string | undefined;
  /** Text that may be the beginning of a mark. */
  #held = "";
  /** Space around thoughts belongs to them, as long as words stay apart. */
  #dropsSpace = true;
  #endsInSpace = true;

  /** A thought has begun, and not come to its end. */
  get isThinking(): boolean {
    return this.#end !== undefined;
  }

  take(given: string): Piece[] {
    this.#held += given;
    const found: Piece[] = [];
    for (;;) {
      // Some letters of other languages grow when they are made small.
      const text = this.#held.replace(/[A-Z]+/g, (capitals) => capitals.toLowerCase());
      const marks = this.#end === undefined ? MARKS.map(([begin]) => begin) : [this.#end];
      const [next] = marks
        .map((mark) => ({ mark, at: text.indexOf(mark) }))
        .filter(({ at }) => at >= 0)
        .toSorted((a, b) => a.at - b.at);
      if (!next) return [...found, ...this.#say(text.length - begunMark(text, marks))];
      found.push(...this.#say(next.at));
      this.#held = this.#held.slice(next.mark.length);
      this.#dropsSpace = this.#endsInSpace;
      this.#end = this.#end === undefined ? MARKS.find(([begin]) => begin === next.mark)![1] : undefined;
    }
  }

  /** The answer is over. */
  end(): Piece[] {
    return this.#say(this.#held.length);
  }

  #say(length: number): Piece[] {
    const said = this.#held.slice(0, length);
    this.#held = this.#held.slice(length);
    if (this.#end !== undefined) return said ? [{ type: "reasoning", text: said }] : [];
    const text = this.#dropsSpace ? said.trimStart() : said;
    if (!text) return [];
    this.#dropsSpace = false;
    this.#endsInSpace = /\s$/.test(text);
    return [{ type: "text", text }];
  }
}

/** How much of a mark a text ends with. */
function begunMark(text: string, marks: readonly string[]): number {
  const begun = marks.map((mark) => {
    for (let length = mark.length - 1; length > 0; length -= 1) if (text.endsWith(mark.slice(0, length))) return length;
    return 0;
  });
  return Math.max(...begun);
}

const ENDS = new RegExp(MARKS.map(([, end]) => end.replace(/[[\]]/g, String.raw`\$&`)).join("|"), "i");

/** What a finished text says. Servers that begin the thoughts themselves send only their end. */
export const withoutThoughts = (text: string): string => text.split(ENDS).at(-1) ?? text;
