import type { ComposerSelection } from "./field";
import { type ComposerValue, emptyValue } from "./value";

export interface Snapshot {
  value: ComposerValue;
  selection: ComposerSelection | null;
}

/** An edit about to happen: its kind, and where the caret stood before it. */
export interface PendingInput {
  kind: string;
  selection: ComposerSelection | null;
}

const MOST_STEPS = 100;
const PAUSE = 1000;
/** Typing, and deleting letter by letter, run together. */
const RUNS = new Set(["insertText", "deleteContentBackward", "deleteContentForward"]);

const sameSelection = (left: ComposerSelection | null, right: ComposerSelection | null) =>
  left?.anchor === right?.anchor && left?.focus === right?.focus;

/** What can be undone and redone. */
export class EditHistory {
  #current: Snapshot = { value: emptyValue, selection: null };
  #past: Snapshot[] = [];
  #future: Snapshot[] = [];
  #kind = "";
  #time = 0;

  get value(): ComposerValue {
    return this.#current.value;
  }

  restart(value: ComposerValue): void {
    this.#begin({ value, selection: null });
    this.#past = [];
    this.#future = [];
  }

  /** A step of its own, unless it goes on with the run of the last one. */
  record(next: Snapshot, pending: PendingInput | null, isTyping: boolean, now: number): void {
    const kind = pending?.kind ?? "";
    const goesOn =
      isTyping &&
      RUNS.has(kind) &&
      kind === this.#kind &&
      now - this.#time < PAUSE &&
      sameSelection(pending?.selection ?? null, this.#current.selection);
    if (!goesOn) {
      this.#past.push({ value: this.#current.value, selection: pending?.selection ?? null });
      if (this.#past.length > MOST_STEPS) this.#past.shift();
    }
    this.#future = [];
    this.#begin(next, kind, now);
  }

  /** The step before or after `present`; nothing at the end. */
  move(direction: "undo" | "redo", present: Snapshot): Snapshot | undefined {
    const [from, to] = direction === "undo" ? [this.#past, this.#future] : [this.#future, this.#past];
    const next = from.pop();
    if (!next) return;
    to.push(present);
    this.#begin(next);
    return next;
  }

  #begin(snapshot: Snapshot, kind = "", time = 0): void {
    this.#current = snapshot;
    this.#kind = kind;
    this.#time = time;
  }
}
