import type { ModelPiece } from "./model";

type Piece = Extract<ModelPiece, { text: string }>;

const BEGIN = "<think>";
const END = "</think>";

/** Parts a text from the thoughts that some open models write in front of it. */
export class Thoughts {
  #state: "waiting" | "thinking" | "speaking" = "waiting";
  /** What may become one of the marks. */
  #held = "";

  take(given: string): Piece[] {
    if (this.#state === "speaking") return [{ type: "text", text: given }];
    this.#held += given;
    if (this.#state === "waiting") {
      const text = this.#held.trimStart();
      if (BEGIN.startsWith(text)) return [];
      if (!text.startsWith(BEGIN)) return this.#speak(this.#held);
      this.#state = "thinking";
      this.#held = text.slice(BEGIN.length);
    }
    const end = this.#held.indexOf(END);
    if (end < 0) return this.#think(this.#held.length - begunMark(this.#held));
    const thoughts = this.#think(end);
    const text = this.#held.slice(END.length).trimStart();
    return [...thoughts, ...this.#speak(text)];
  }

  /** The answer is over. */
  end(): Piece[] {
    const type = this.#state === "thinking" ? "reasoning" : "text";
    return pieces(type, this.#held);
  }

  #think(length: number): Piece[] {
    const thought = this.#held.slice(0, length);
    this.#held = this.#held.slice(length);
    return pieces("reasoning", thought);
  }

  #speak(text: string): Piece[] {
    this.#state = "speaking";
    this.#held = "";
    return pieces("text", text);
  }
}

const pieces = (type: Piece["type"], text: string): Piece[] => (text ? [{ type, text }] : []);

/** How much of the closing mark a text ends with. */
function begunMark(text: string): number {
  for (let length = END.length - 1; length > 0; length -= 1) if (text.endsWith(END.slice(0, length))) return length;
  return 0;
}

/** What a finished text says. Servers that begin the thoughts themselves send only their end. */
export const withoutThoughts = (text: string): string => text.split(END).at(-1) ?? text;
