import type { OutgoingMessage } from "@velto/sms/conversation";

/** What one conversation still has to store. Saves and sends go one after another, in the order in which they were asked for. */
export class DraftQueue {
  /** Edits or a send that the backend hasn't confirmed: stored drafts of elsewhere stay out meanwhile. */
  dirty = false;
  /** Grows with each edit and each first send. */
  revision = 0;
  /** The newest stored version known, which the next save expects. */
  version: number;
  /** An edit up to this one lost against another window; the next one wins. */
  conflictedRevision = -1;
  timer: ReturnType<typeof setTimeout> | undefined;
  /** Sends whose text is stored as the draft and whose end isn't confirmed. */
  readonly submissions = new Map<string, { revision: number; version: number }>();
  /** Messages that didn't go out, until they are sent or dismissed. The stored draft keeps their words: nothing else does. */
  readonly unsent = new Map<string, OutgoingMessage>();
  /** The text of another window that won against this one. */
  elsewhere = "";
  running = 0;
  #last: Promise<unknown> = Promise.resolve();

  constructor(version: number) {
    this.version = version;
  }

  /** A failed step doesn't stop the later ones. */
  add(step: () => Promise<void>): void {
    this.running += 1;
    this.#last = this.#last.then(step).catch((error: unknown) => {
      console.error("A draft's step failed:", error);
    });
    void this.#last.then(() => {
      this.running -= 1;
    });
  }

  /** The last edit has lost. Its member was told that the next one wins, whatever the other window stores until then. */
  get isBeaten(): boolean {
    return this.revision <= this.conflictedRevision;
  }

  rise(version: number): void {
    this.version = Math.max(this.version, version);
  }

  cancelTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
