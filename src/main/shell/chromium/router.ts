import { Emitter } from "../emitter";
import type { ChatHandler, Message, Off } from "../port";
import type { Upward } from "./host";
import type { ChromiumPage, Sender } from "./page";
import { Streams } from "./streams";

type Operation = (message: Message, input: unknown) => Promise<unknown>;

/** Brings the pages' messages to their handlers, and the answers back. */
export class Router {
  chat: ChatHandler | null = null;
  readonly #operations = new Map<string, Operation>();
  readonly #listeners = new Emitter<Record<string, [Message, unknown]>>();
  readonly #streams = new WeakMap<ChromiumPage, Streams>();

  handle(channel: string, operation: Operation): Off {
    if (this.#operations.has(channel)) throw new Error(`"${channel}" has a handler already.`);
    this.#operations.set(channel, operation);
    return () => void this.#operations.delete(channel);
  }
  listen(channel: string, listener: (message: Message, payload: unknown) => void): Off {
    return this.#listeners.on(channel, listener);
  }

  /** A page's streams end with its document. */
  add(page: ChromiumPage): void {
    const streams = new Streams();
    this.#streams.set(page, streams);
    for (const event of ["navigated", "process-gone", "destroyed"] as const) page.on(event, () => streams.cancelAll());
  }

  receive(message: Upward, { page, frame, reply }: Sender): void {
    const streams = this.#streams.get(page);
    switch (message.type) {
      case "send":
        return this.#listeners.emit(message.channel, { page, frame }, message.payload);
      case "invoke": {
        const { id, channel, input } = message;
        const operation = this.#operations.get(channel);
        const answer = operation?.({ page, frame }, input) ?? Promise.reject(new Error(`No handler for "${channel}".`));
        return void settle(id, answer, reply);
      }
      case "fetch": {
        const chat = page.settings.ground.chat ? this.chat : null;
        const answer = streams?.fetch(message.id, message.request, chat, new URL(page.url()).origin);
        return void settle(message.id, answer, reply);
      }
      case "pull":
        return void settle(message.id, streams?.pull(message.stream), reply);
      case "cancel":
        return streams?.cancel(message.stream);
      case "focus":
      case "unsaved":
      case "link":
      case "failed":
        return;
      default:
        message satisfies never;
    }
  }
}

async function settle(id: number, answer: Promise<unknown> | undefined, reply: Sender["reply"]): Promise<void> {
  try {
    reply({ id, value: await answer });
  } catch (error) {
    reply({ id, error: error instanceof Error && error.message ? error.message : "Unknown error." });
  }
}
