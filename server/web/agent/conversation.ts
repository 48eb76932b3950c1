import type { ModelMessage } from "@velto/ai/model";
import type { ConvexHttpClient } from "convex/browser";
import { EventLog } from "./event-log";
import { backendAs, type Token } from "./member";
import type { Context, SessionStore, Status, StoredState } from "./store";

interface Options {
  store: SessionStore;
  backendUrl: string;
  token: Token;
  nextIndex: number;
  state: StoredState;
}

type Turn = NonNullable<Context["turn"]>;

/** A token is three or four letters of English; figures and names take more of them. */
const CHARACTERS_PER_TOKEN = 3;
const MOST_ROOM = 400_000;
/** The part of what a model can read at once that its answer takes. */
const FOR_ANSWER = 0.2;

/** Where a session stands. What is kept of it is stored together with its events. */
export class Conversation {
  readonly id: string;
  readonly log: EventLog;
  readonly #backendUrl: string;
  #token: Token;
  status: Status;
  context: Context;
  /** The model is nearly full, or the member asked for it. */
  wantsSummary = false;
  /** How many characters of it the model can read at once, as far as we know. */
  room = MOST_ROOM;

  constructor(id: string, { store, backendUrl, token, nextIndex, state }: Options) {
    this.id = id;
    this.log = new EventLog(id, store, nextIndex);
    this.#backendUrl = backendUrl;
    this.#token = token;
    this.status = state.status;
    this.context = state.context;
  }

  /** A turn uses the newest token. A member who was removed gets no new one, so the turn stops. */
  lend(token: Token): void {
    if (token.expiresAt > this.#token.expiresAt) this.#token = token;
  }

  backend(): ConvexHttpClient {
    return backendAs(this.#token, this.#backendUrl);
  }

  get turn(): Turn {
    if (!this.context.turn) throw new Error("No turn is running.");
    return this.context.turn;
  }

  /** `always` is the number of characters that go with each request besides the conversation. */
  learnRoom(tokens = Infinity, always = 0): void {
    const whole = tokens * CHARACTERS_PER_TOKEN;
    this.room = Math.min(this.room, Math.max(whole * (1 - FOR_ANSWER) - always, whole * FOR_ANSWER));
  }

  changeTurn(change: Partial<Turn>): void {
    this.context = { ...this.context, turn: { ...this.turn, ...change } };
  }

  remember(...messages: ModelMessage[]): void {
    this.context = { ...this.context, messages: [...this.context.messages, ...messages] };
  }

  keep(status: Status): void {
    this.status = status;
    this.log.keep({ status, context: this.context });
  }

  /** `failure` is a sentence for the member. */
  endTurn(end: "completed" | "cancelled" | { failure: string }): void {
    const { turn, ...context } = this.context;
    this.context = { ...context, messages: withAllResults(context.messages) };
    const turnId = turn?.turnId ?? "";
    if (typeof end === "object") this.log.add({ type: "turn.failed", data: { turnId, message: end.failure } });
    else this.log.add({ type: `turn.${end}`, data: { turnId } });
    this.keep("idle");
  }
}

/** Models refuse a conversation in which a call was never answered. */
function withAllResults(messages: ModelMessage[]): ModelMessage[] {
  const latest = messages.findLast((message) => message.role === "assistant");
  const answered = new Set(messages.flatMap((message) => (message.role === "tool" ? [message.callId] : [])));
  const open = (latest?.calls ?? []).filter(({ id }) => !answered.has(id));
  // The order may have been carried out all the same, and a second one could cost money.
  const output = JSON.stringify({
    error: "The turn ended before the result was known. Look how things stand before you try this again.",
  });
  return [...messages, ...open.map(({ id, name }) => ({ role: "tool" as const, callId: id, name, output }))];
}

const NO_ANSWER: ModelMessage = { role: "assistant", text: "(This was never answered.)", calls: [] };

/** Many models refuse a conversation in which the two sides don't take turns, as after an answer that failed. */
export const inTurns = (messages: ModelMessage[]): ModelMessage[] =>
  messages.flatMap((message, index) => {
    const before = messages[index - 1];
    return message.role === "user" && before && before.role !== "assistant" ? [NO_ANSWER, message] : [message];
  });
