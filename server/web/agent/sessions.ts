import { randomUUID } from "node:crypto";
import type { Visitor } from "./member";
import { AgentRefusal } from "./refusal";
import { EMPTY, Session } from "./session";
import type { SessionStore } from "./store";

/** A session stays in memory this long after its last request, in milliseconds. */
const KEPT = 10 * 60_000;

interface Entry {
  session: Promise<Session>;
  askedAt: number;
}

/** The sessions that were used lately. All others are in the store. */
export class Sessions {
  /** By member: a member who asks for a colleague's session finds nothing, here as in the store. */
  readonly #entries = new Map<string, Entry>();
  readonly #store: SessionStore;
  readonly #backendUrl: string;
  readonly #sweep = setInterval(() => void this.#forget(), KEPT / 2).unref();

  constructor(store: SessionStore, backendUrl: string) {
    this.#store = store;
    this.#backendUrl = backendUrl;
  }

  async open({ owner }: Visitor): Promise<string> {
    const sessionId = randomUUID();
    await this.#store.open(owner, sessionId, EMPTY);
    return sessionId;
  }

  /** Only its own member can find a session. */
  async find(sessionId: string, visitor: Visitor): Promise<Session> {
    const { userId, organizationId } = visitor.owner;
    const key = `${organizationId} ${userId} ${sessionId}`;
    let entry = this.#entries.get(key);
    if (!entry) {
      entry = { session: this.#load(sessionId, visitor), askedAt: 0 };
      this.#entries.set(key, entry);
      entry.session.catch(() => this.#entries.delete(key));
    }
    entry.askedAt = Date.now();
    const session = await entry.session;
    if (session.log.isBroken) {
      if (this.#entries.get(key) === entry) this.#entries.delete(key);
      return this.find(sessionId, visitor);
    }
    session.lend(visitor.token);
    return session;
  }

  async close(): Promise<void> {
    clearInterval(this.#sweep);
    const loaded = [...this.#entries.values()].map(({ session }) => session.catch(() => undefined));
    await Promise.all(loaded.map(async (session) => (await session)?.stop()));
  }

  async #load(sessionId: string, { owner, token }: Visitor): Promise<Session> {
    const stored = await this.#store.read(owner, sessionId);
    if (!stored) throw notFound();
    const { nextIndex, ...state } = stored;
    return new Session(sessionId, { store: this.#store, backendUrl: this.#backendUrl, token, nextIndex, state });
  }

  async #forget(): Promise<void> {
    for (const [key, { session, askedAt }] of this.#entries) {
      const isUsed = Date.now() - askedAt < KEPT || !(await session).isAtRest;
      if (!isUsed) this.#entries.delete(key);
    }
  }
}

const notFound = () => new AgentRefusal(404, "not_found", "This chat no longer exists.");
