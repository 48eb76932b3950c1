import type { OutgoingMessage } from "@velto/sms/conversation";

/** What one conversation still has to store. Saves and sends go one after another, in the order in which they were asked for. */
export class DraftQueue {
  /** The newest stored version known, which the next save expects. */
  version: number;
  timer: ReturnType<typeof setTimeout> | undefined;
  /** Sends whose text is stored as the draft and whose end isn't confirmed. */
  readonly submissions = new Map<string, { revision: number; version: number }>();
  /** Messages that didn't go out, until they are sent or dismissed. The stored draft keeps their words: nothing else does. */
  readonly unsent = new Map<string, OutgoingMessage>();
  /** The text of another window that won against this one. */
  elsewhere = "";
  running = 0;
  #isStored = true;
  /** Grows with each edit and each first send. */
  #revision = 0;
  /** An edit up to this one lost against another window; the next one wins. */
  #lostRevision = -1;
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

  /** The backend has confirmed all edits and sends. Until then stored drafts of elsewhere stay out. */
  get isStored(): boolean {
    return this.#isStored;
  }

  get revision(): number {
    return this.#revision;
  }

  /** Something new is to be stored. Gives its number. */
  begin(): number {
    this.cancelTimer();
    this.#isStored = false;
    this.#revision += 1;
    return this.#revision;
  }

  /** The same edit is to be stored anew: a message that was kept with it has gone. */
  storeAgain(): void {
    this.#isStored = false;
  }

  /** The backend has this edit. A later one is still on its way. */
  confirm(revision: number): void {
    if (revision === this.#revision) this.#isStored = true;
  }

  /** What came of a save: the draft as it is stored now, here or by another window. */
  settle(saved: boolean, draft: { body: string; updatedAt: number }): void {
    this.rise(draft.updatedAt);
    this.elsewhere = saved ? "" : draft.body;
    if (!saved) this.#lostRevision = this.#revision;
  }

  /** An edit has lost. Its member was told that the next one wins, whatever the other window stores until then. */
  hasLost(revision = this.#revision): boolean {
    return revision <= this.#lostRevision;
  }

  rise(version: number): void {
    this.version = Math.max(this.version, version);
  }

  cancelTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
