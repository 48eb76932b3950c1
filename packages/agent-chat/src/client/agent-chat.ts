import { placeOf } from "../event-order";
import type { AgentChatEvent, AgentInputResponse } from "../events";
import { AgentRequestError, Client, type MessageSetting, onActivity } from "./client";
import type { LocalEvent, MessageReducer } from "./default-message-reducer";
import { readLines } from "./read-lines";

/** Names the agent's memory of a chat. It is no credential. */
export interface AgentSession {
  sessionId: string;
}

export interface AgentChatOptions<Data> {
  host: string;
  reducer: MessageReducer<Data>;
  /** The chat goes on in its stored session. */
  resume?: boolean;
  initialSession?: AgentSession | undefined;
  initialEvents?: AgentChatEvent[];
  /** Opens a session before the first message, so that this one needn't wait for it. */
  prewarm?: boolean;
  /** Each new event, in order. */
  onEvent?: (event: AgentChatEvent) => void;
  /** A turn has ended. */
  onFinish?: (snapshot: { session: AgentSession | undefined }) => void;
  onSessionChange?: (session: AgentSession | undefined) => void;
  onError?: (error: Error) => void;
}

type TurnStatus = "active" | "completed" | "cancelled" | "failed";

export interface AgentChatState<Data> {
  data: Data;
  /** Stored and live ones, in order. */
  events: AgentChatEvent[];
  status: "ready" | "resuming" | "submitted" | "streaming";
  session: AgentSession | undefined;
  conversation: { turns: Record<string, { status: TurnStatus }> };
}

/** Failed tries before the member is told. */
const UNTOLD = 3;
const LONGEST_PAUSE = 10_000;
/** A stream that ends within this time had no events to send. */
const SHORT = 5_000;
/**
 * The service sends a sign of life every 15 seconds. A connection can break without notice, as when a router restarts.
 */
const SILENCE = 45_000;

/** One chat with the agent, as a page sees it. The turn runs in the service; this class only follows it. */
export class AgentChat<Data> {
  #options: AgentChatOptions<Data>;
  readonly #client: Client;
  readonly #listeners = new Set<() => void>();
  #state: AgentChatState<Data>;
  #connection = new AbortController();
  #following = false;
  #isResuming: boolean;
  #sending = 0;
  /** The turn that a message of this page began, as long as no event of it has arrived. */
  #awaited: string | undefined;
  #opening: Promise<AgentSession> | undefined;
  #delivery: Promise<string> | undefined;

  constructor(options: AgentChatOptions<Data>) {
    this.#options = options;
    this.#client = new Client({ host: options.host, redirect: "error" });
    this.#isResuming = Boolean(options.resume && options.initialSession);
    const start: AgentChatState<Data> = {
      data: options.reducer.initial(),
      events: [],
      status: "ready",
      session: options.initialSession,
      conversation: { turns: {} },
    };
    this.#state = this.#after(start, options.initialEvents ?? []);
  }

  /** Replaces the callbacks: later events go to these. */
  readonly hear = (options: AgentChatOptions<Data>): void => {
    this.#options = options;
  };

  readonly getState = (): AgentChatState<Data> => this.#state;

  readonly subscribe = (hear: () => void): (() => void) => {
    this.#listeners.add(hear);
    return () => this.#listeners.delete(hear);
  };

  /** Follows the session until the returned function is called. */
  readonly connect = (): (() => void) => {
    this.#connection = new AbortController();
    this.#following = false;
    if (this.#isResuming) this.#follow();
    const stop = this.#state.session && onActivity(this.#state.session.sessionId, () => this.#follow());
    this.#stopHearing = stop;
    return () => {
      this.#connection.abort();
      this.#stopHearing?.();
    };
  };
  #stopHearing: (() => void) | undefined;

  readonly prewarm = (): void => {
    this.#open().catch((error: Error) => this.#options.onError?.(error));
  };

  /** Resolves once the agent has the message. */
  readonly send = async (text: string, setting?: MessageSetting): Promise<void> => {
    const clientMessageId = crypto.randomUUID();
    this.#sending += 1;
    this.#apply({ type: "message.submitted", data: { clientMessageId, text } });
    try {
      this.#delivery = this.#deliver(text, clientMessageId, setting);
      const turnId = await this.#delivery;
      // An open stream may already have brought this turn's events.
      if (!this.#state.conversation.turns[turnId]) this.#awaited = turnId;
    } catch (error) {
      this.#apply({ type: "message.withdrawn", data: { clientMessageId } });
      this.#options.onError?.(error as Error);
      // Another computer of this member keeps the agent busy: follow that turn here, too.
      if (error instanceof AgentRequestError && error.status === 409) this.#follow();
      throw error;
    } finally {
      this.#sending -= 1;
      this.#set({});
    }
    this.#follow();
  };

  /** Answers what the agent has asked; false when the answer didn't arrive. */
  readonly respond = async (response: AgentInputResponse): Promise<boolean> => {
    const { session } = this.#state;
    if (!session) return false;
    const hasArrived = await this.#client.sessions
      .attach(session.sessionId)
      .respond(response)
      .then(
        () => true,
        (error: Error) => (this.#options.onError?.(error), false),
      );
    this.#follow();
    return hasArrived;
  };

  /** Another page has begun something in this chat. */
  readonly follow = (): void => this.#follow();

  readonly stop = async (): Promise<void> => {
    // There is nothing to stop before the agent has the message.
    await this.#delivery?.catch(() => undefined);
    const { session } = this.#state;
    if (!session) return;
    await this.#client.sessions
      .attach(session.sessionId)
      .cancel()
      .catch((error: Error) => this.#options.onError?.(error));
  };

  /** An answer that got lost may hide a message that arrived. Sending the same one again changes nothing. */
  async #deliver(text: string, clientMessageId: string, setting?: MessageSetting): Promise<string> {
    const once = async () =>
      (await this.#client.sessions.attach((await this.#open()).sessionId).send(text, clientMessageId, setting)).turnId;
    try {
      return await once();
    } catch (error) {
      if (error instanceof AgentRequestError && !error.isPassing && error.status !== 404) throw error;
      if (error instanceof AgentRequestError && error.status === 404) this.#changeSession(undefined);
      return once();
    }
  }

  async #open(): Promise<AgentSession> {
    if (this.#state.session) return this.#state.session;
    this.#opening ??= this.#client.sessions.create().finally(() => (this.#opening = undefined));
    const { sessionId } = await this.#opening;
    if (!this.#state.session) this.#changeSession({ sessionId });
    return this.#state.session ?? { sessionId };
  }

  #changeSession(session: AgentSession | undefined): void {
    this.#stopHearing?.();
    this.#stopHearing = session && onActivity(session.sessionId, () => this.#follow());
    this.#set({ session });
    this.#options.onSessionChange?.(session);
  }

  #follow(): void {
    if (this.#following || this.#connection.signal.aborted) return;
    this.#following = true;
    const { signal } = this.#connection;
    void this.#read(signal).finally(() => {
      if (signal !== this.#connection.signal) return;
      this.#following = false;
      this.#isResuming = false;
      this.#set({});
    });
  }

  async #read(signal: AbortSignal): Promise<void> {
    let failures = 0;
    while (this.#state.session && !signal.aborted) {
      const { sessionId } = this.#state.session;
      const before = { events: this.#state.events.length, at: Date.now() };
      const line = lifeline(signal);
      try {
        const response = await this.#client.sessions.attach(sessionId).stream(this.#nextIndex(sessionId), line.signal);
        failures = 0;
        if (Number(response.headers.get("x-ryn-stream-tail-index")) < this.#nextIndex(sessionId)) this.#arrive();
        for await (const lines of readLines(response.body!)) {
          line.hear();
          this.#take(lines.map((line) => JSON.parse(line) as AgentChatEvent));
          this.#arrive();
        }
      } catch (error) {
        if (signal.aborted) return;
        failures += 1;
        const isRefused = error instanceof AgentRequestError && !error.isPassing;
        if (isRefused || failures === UNTOLD) this.#options.onError?.(error as Error);
        if (isRefused) {
          this.#giveUp();
          if (error.status === 404) this.#changeSession(undefined);
          return;
        }
        await pause(Math.min(250 * 2 ** failures, LONGEST_PAUSE), signal);
        continue;
      } finally {
        line.end();
      }
      const hasNews = this.#state.events.length > before.events;
      if (!this.#isBusy) return;
      // The session doesn't know this turn, so its end would never come.
      if (!hasNews && Date.now() - before.at < SHORT && !this.#awaited) return this.#giveUp();
    }
  }

  #giveUp(): void {
    const { turns } = this.#state.conversation;
    const last = Object.keys(turns).at(-1);
    this.#awaited = undefined;
    if (last && turns[last]?.status === "active")
      this.#set({ conversation: { turns: { ...turns, [last]: { status: "failed" } } } });
  }

  #arrive(): void {
    if (!this.#isResuming) return;
    this.#isResuming = false;
    this.#set({});
  }

  #nextIndex(sessionId: string): number {
    const last = this.#state.events.findLast((event) => placeOf(event)?.sessionId === sessionId);
    return last ? placeOf(last)!.index + 1 : 0;
  }

  get #isBusy(): boolean {
    return this.#awaited !== undefined || hasActiveTurn(this.#state);
  }

  #take(events: AgentChatEvent[]): void {
    const sessionId = this.#state.session?.sessionId ?? "";
    const next = this.#nextIndex(sessionId);
    const fresh = events.filter((event) => (placeOf(event)?.index ?? next) >= next);
    if (fresh.length === 0) return;
    if (fresh.some(({ data }) => data.turnId === this.#awaited)) this.#awaited = undefined;
    this.#state = this.#after(this.#state, fresh);
    this.#tell();
    for (const event of fresh) {
      this.#options.onEvent?.(event);
      if (TURN_ENDS[event.type]) this.#options.onFinish?.({ session: this.#state.session });
    }
  }

  #after(state: AgentChatState<Data>, events: AgentChatEvent[]): AgentChatState<Data> {
    const turns = { ...state.conversation.turns };
    let { data } = state;
    for (const event of events) {
      data = this.#options.reducer.reduce(data, event);
      const status = event.type === "turn.started" ? "active" : TURN_ENDS[event.type];
      if (status) turns[event.data.turnId] = { status };
    }
    return this.#withStatus({ ...state, data, events: [...state.events, ...events], conversation: { turns } });
  }

  #withStatus(state: AgentChatState<Data>): AgentChatState<Data> {
    const isSent = this.#sending > 0 || this.#awaited !== undefined;
    const status = isSent ? "submitted" : hasActiveTurn(state) ? "streaming" : this.#isResuming ? "resuming" : "ready";
    return { ...state, status };
  }

  #apply(event: LocalEvent): void {
    this.#set({ data: this.#options.reducer.reduce(this.#state.data, event) });
  }

  #set(change: Partial<AgentChatState<Data>>): void {
    const next = this.#withStatus({ ...this.#state, ...change });
    if (Object.keys(change).length === 0 && next.status === this.#state.status) return;
    this.#state = next;
    this.#tell();
  }

  #tell(): void {
    for (const hear of this.#listeners) hear();
  }
}

const TURN_ENDS: { [Type in AgentChatEvent["type"]]?: TurnStatus } = {
  "turn.completed": "completed",
  "turn.cancelled": "cancelled",
  "turn.failed": "failed",
};

const hasActiveTurn = ({ conversation: { turns } }: AgentChatState<unknown>): boolean =>
  Object.values(turns).at(-1)?.status === "active";

/** Ends with the given signal, or when the service has been silent for too long. */
function lifeline(signal: AbortSignal) {
  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => clearTimeout(timer);
  const hear = () => {
    end();
    timer = setTimeout(() => silence.abort(new Error("The agent's line is dead.")), SILENCE);
  };
  hear();
  return { signal: AbortSignal.any([signal, silence.signal]), hear, end };
}

function pause(length: number, signal: AbortSignal): Promise<void> {
  return new Promise((done) => {
    const timer = setTimeout(done, length);
    signal.addEventListener("abort", () => (clearTimeout(timer), done()), { once: true });
  });
}
