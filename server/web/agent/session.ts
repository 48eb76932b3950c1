import { randomUUID } from "node:crypto";
import { splitSetting, withSetting } from "@velto/ai/message-setting";
import type { AgentInputResponse } from "@velto/agent-chat/events";
import { Conversation } from "./conversation";
import { momentInWords } from "./local-time";
import { chooseModel, readAsker, type Token, type Wishes } from "./member";
import { AgentRefusal } from "./refusal";
import { sentenceOf } from "./sentence";
import type { Context } from "./store";
import { finishSummary, hasMoreThanSummary, SERVICE_STOPS, sumUp } from "./summary";
import { runSteps, takeAnswer } from "./turn";

interface Work {
  stop: AbortController;
  done: Promise<void>;
}

interface Message {
  text: string;
  clientMessageId: string;
  timeZone?: string | undefined;
  /** Of the loan whose page is open. */
  loanKey?: string | undefined;
}

const INTERRUPTED = "The agent was interrupted. Send your message again.";
/** The service stopped during the change, which may have been stored or not. */
const INTERRUPTED_CHANGE =
  "The agent was interrupted in the middle of a change. Check whether it was made before you ask for it again.";
/** How many of the latest events are searched for the words of an interrupted answer. */
const RECALLED = 1000;
const busy = () => new AgentRefusal(409, "busy", "The agent is still working on your last message.");

export const EMPTY: Context = { messages: [], compactions: 0 };

/**
 * One member's conversation with the agent. Turns run here, also when the window that began them is closed. A turn that
 * waits for the member goes on after a restart; one that was at work has failed.
 */
export class Session {
  readonly #conversation: Conversation;
  #work: Work | undefined;

  constructor(...options: ConstructorParameters<typeof Conversation>) {
    this.#conversation = new Conversation(...options);
    if (this.#conversation.status !== "running") return;
    this.#begin(async (signal) => {
      await finishSummary(this.#conversation, [], signal);
      const { turn } = this.#conversation.context;
      if (!turn) return;
      if (!turn.isChanging) await this.#recallWords(turn.turnId);
      this.#conversation.endTurn({ failure: turn.isChanging ? INTERRUPTED_CHANGE : INTERRUPTED });
    });
  }

  get log() {
    return this.#conversation.log;
  }

  /** Nothing more is going to happen by itself. */
  get isQuiet(): boolean {
    return this.isAtRest && this.#conversation.status === "idle";
  }

  /** The store has all of it, also what a turn waits for. */
  get isAtRest(): boolean {
    return !this.#work;
  }

  lend(token: Token): void {
    this.#conversation.lend(token);
  }

  async send({ text, clientMessageId, timeZone, loanKey }: Message, wishes: Wishes): Promise<string> {
    const known = () => {
      const { latest, turn } = this.#conversation.context;
      if (latest?.clientMessageId === clientMessageId) return latest.turnId;
      if (turn) throw busy();
    };
    const before = known();
    if (before) return before;
    const backend = this.#conversation.backend();
    const [{ model, reasoning }, asker] = await Promise.all([chooseModel(backend, wishes), readAsker(backend)]);
    const saidUntil = await this.#saidUntil(timeZone);
    // Waits for a summary that is being made.
    while (this.#work) await this.#work.done;
    const meanwhile = known();
    if (meanwhile) return meanwhile;

    const turnId = randomUUID();
    const { log, context } = this.#conversation;
    this.#conversation.context = {
      ...context,
      latest: { clientMessageId, turnId },
      turn: {
        turnId,
        stepIndex: 0,
        requests: [],
        modelId: model.id,
        asker,
        ...(reasoning && { reasoning }),
        ...(timeZone && { timeZone }),
      },
    };
    const sentAt = momentInWords(new Date(), timeZone);
    this.#conversation.remember({ role: "user", text: withSetting(text, { sentAt, openLoan: loanKey, saidUntil }) });
    log.add({ type: "turn.started", data: { turnId } });
    log.add({ type: "message.received", data: { turnId, messageId: `${turnId}-user`, clientMessageId, text } });
    this.#conversation.keep("running");
    this.#begin((signal) => runSteps(this.#conversation, signal));
    await log.stored();
    return turnId;
  }

  /** The member has read what the agent was saying when the service stopped: "go on" goes on from there. */
  async #recallWords(turnId: string): Promise<void> {
    const events = await this.log.read(Math.max(0, this.log.length - RECALLED));
    const step = events.findLastIndex((event) => event.type === "step.started" && event.data.turnId === turnId);
    const words = events.slice(step + 1).flatMap((event) => (event.type === "text.delta" ? [event.data.text] : []));
    const text = words.join("");
    if (step >= 0 && text.trim()) this.#conversation.remember({ role: "assistant", text, calls: [] });
  }

  /** When the last turn ended, in a chat whose messages don't tell their own time: it began with an earlier version. */
  async #saidUntil(timeZone: string | undefined): Promise<string | undefined> {
    const before = this.#conversation.context.messages.findLast(({ role }) => role === "user");
    if (!before || !("text" in before) || splitSetting(before.text).sentAt) return undefined;
    const [last] = await this.log.read(this.log.length - 1);
    return last?.meta.at && momentInWords(new Date(last.meta.at), timeZone);
  }

  async respond(response: AgentInputResponse): Promise<string> {
    // Several calls of one step may have asked. Their answers are carried out one after the other.
    while (this.#work && this.#conversation.context.turn?.requests.length) await this.#work.done;
    const work = takeAnswer(this.#conversation, response);
    const { turnId } = this.#conversation.turn;
    this.#begin(work);
    return turnId;
  }

  async cancel(): Promise<"cancelled" | "idle"> {
    if (!this.#conversation.context.turn) return "idle";
    if (this.#work) {
      this.#work.stop.abort();
      await this.#work.done;
    } else this.#conversation.endTurn("cancelled");
    await this.log.stored();
    return "cancelled";
  }

  /** Sums up what was said, so that the model can read it at once. In a turn, as soon as a step ends. */
  compact(): "accepted" | "nothing_to_compact" {
    const { turn, compacting } = this.#conversation.context;
    if (compacting && this.#work) return "accepted";
    if (!hasMoreThanSummary(this.#conversation)) return "nothing_to_compact";
    if (turn) this.#conversation.wantsSummary = true;
    else this.#begin((signal) => sumUp(this.#conversation, [], signal));
    return "accepted";
  }

  /** Has the model forget what was said. The events stay. */
  async clear(): Promise<void> {
    while (this.#work && !this.#conversation.context.turn) await this.#work.done;
    // A message that waited for the same summary may have begun a turn.
    if (this.#conversation.context.turn) throw busy();
    const { latest } = this.#conversation.context;
    this.#conversation.context = { ...EMPTY, ...(latest && { latest }) };
    this.#conversation.keep("idle");
    await this.log.stored();
  }

  /** The service ends. Work is left as it stands, for the next start to tell. */
  async stop(): Promise<void> {
    this.#work?.stop.abort(SERVICE_STOPS);
    await this.#work?.done;
    await this.log.stored().catch(() => undefined);
  }

  #begin(run: (signal: AbortSignal) => Promise<void>): void {
    const stop = new AbortController();
    const end = (error: unknown) => {
      if (stop.signal.reason === SERVICE_STOPS || !this.#conversation.context.turn) return;
      this.#conversation.endTurn(stop.signal.aborted ? "cancelled" : { failure: sentenceOf(error) });
    };
    const work: Work = { stop, done: run(stop.signal).catch(end) };
    this.#work = work;
    void work.done.finally(() => {
      if (this.#work === work) this.#work = undefined;
    });
  }
}
