import { setTimeout as wait } from "node:timers/promises";
import { eventId, joinPieces } from "@velto/agent-chat/event-order";
import type { AgentChatEvent, AgentHappening } from "@velto/agent-chat/events";
import type { SessionStore, StoredState } from "./store";

type Fresh = AgentHappening & { at: string };

/** Words that follow each other within this time leave together, in milliseconds. Members don't see the difference. */
const PACE = 16;
/** Until the next try when the backend is away, in milliseconds. */
const PAUSES = [100, 300, 1000, 3000, 10_000];

/**
 * The events of one session. Each is stored before it is sent, so that no page knows more than the store. While one
 * write runs, the next events gather and leave together, the words of one text as one event.
 */
export class EventLog {
  readonly #sessionId: string;
  readonly #store: SessionStore;
  readonly #listeners = new Set<() => void>();
  /** Called once, at the next event. */
  readonly #waiting: (() => void)[] = [];
  /** Those since the session was read, beginning at `#first`. */
  readonly #recent: AgentChatEvent[] = [];
  readonly #first: number;
  #fresh: Fresh[] = [];
  #state: StoredState | undefined;
  #isWriting = false;
  /** Writes that were begun, and those that are done. */
  #begun = 0;
  #done = 0;
  /** Once an event is lost, no later one may be stored. */
  #failure: Error | undefined;

  constructor(sessionId: string, store: SessionStore, nextIndex: number) {
    this.#sessionId = sessionId;
    this.#store = store;
    this.#first = nextIndex;
  }

  get isBroken(): boolean {
    return this.#failure !== undefined;
  }

  /** The number of stored events. */
  get length(): number {
    return this.#first + this.#recent.length;
  }

  add(happening: AgentHappening): void {
    const last = this.#fresh.at(-1);
    const next: Fresh = { ...happening, at: new Date().toISOString() };
    const joined = last && joinPieces(last, next);
    if (joined) this.#fresh[this.#fresh.length - 1] = joined;
    else this.#fresh.push(next);
    this.#write();
  }

  /** Stored together with the events that have gathered. */
  keep(state: StoredState): void {
    this.#state = state;
    this.#write();
  }

  /**
   * Settles when all events added so far are stored, whatever comes in meanwhile: an answer may go on for minutes.
   * Fails when the backend stays away.
   */
  async stored(): Promise<void> {
    const last = this.#begun + (this.#fresh.length > 0 || this.#state ? 1 : 0);
    while (this.#done < last && !this.#failure) await new Promise<void>((hear) => this.#waiting.push(hear));
    if (this.#failure) throw this.#failure;
  }

  async read(from: number): Promise<AgentChatEvent[]> {
    if (from >= this.#first) return this.#recent.slice(from - this.#first);
    const events = await this.#store.events(this.#sessionId, from);
    return events.filter(({ index }) => index < this.length);
  }

  /** Waits until there are events from this place on, or this long. */
  async news(from: number, limit: number, signal: AbortSignal): Promise<void> {
    if (this.length > from || this.isBroken || signal.aborted) return;
    const over = new AbortController();
    const stop = () => over.abort();
    this.#listeners.add(stop);
    signal.addEventListener("abort", stop, { once: true });
    await wait(limit, undefined, { signal: over.signal }).catch(() => undefined);
    signal.removeEventListener("abort", stop);
    this.#listeners.delete(stop);
  }

  #write(): void {
    if (this.#isWriting || this.#failure) return;
    this.#isWriting = true;
    this.#writeAll().catch((error: Error) => {
      this.#failure = error;
      this.#tell();
    });
  }

  #tell(): void {
    for (const hear of [...this.#listeners, ...this.#waiting.splice(0)]) hear();
  }

  async #writeAll(): Promise<void> {
    while (this.#fresh.length > 0 || this.#state) {
      const from = this.length;
      const events = this.#fresh.map((fresh, position) => this.#numbered(fresh, from + position));
      const state = this.#state;
      this.#fresh = [];
      this.#state = undefined;
      this.#begun += 1;
      await this.#insist({ from, events, state });
      this.#done += 1;
      this.#recent.push(...events);
      this.#tell();
      if (events.every(({ type }) => type.endsWith("delta"))) await wait(PACE);
    }
    // In the same turn as the last look at the gathered events, since callers that wait for the end go on right after.
    this.#isWriting = false;
  }

  async #insist(batch: Parameters<SessionStore["append"]>[1]): Promise<void> {
    for (const pause of PAUSES) {
      try {
        return await this.#store.append(this.#sessionId, batch);
      } catch {
        await wait(pause);
      }
    }
    await this.#store.append(this.#sessionId, batch);
  }

  #numbered({ at, ...happening }: Fresh, index: number): AgentChatEvent {
    return { ...happening, index, meta: { id: eventId(this.#sessionId, index), at, deliveryIds: [] } };
  }
}
