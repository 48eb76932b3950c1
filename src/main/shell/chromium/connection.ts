import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { CDPSession } from "playwright-core";
import { describeError } from "../../errors";
import { log } from "../../log";

/** One attached target. Commands and events are typed by the protocol's own description. */
export type Session = Pick<CDPSession, "send" | "on" | "off" | "once">;

interface Incoming {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** Speaks the DevTools protocol over the browser's two pipes: JSON texts, each ended by a zero byte. */
export class Connection {
  readonly browser: Session;
  #sessions = new Map<string, EventEmitter>();
  #waiting = new Map<number, { session: string; resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  #output: Writable;
  #next = 1;
  #closed = false;
  #parts: Buffer[] = [];
  #told = new Set<string>();

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    this.browser = this.session("");
    input.on("data", (chunk: Buffer) => this.#read(chunk));
    input.on("close", () => this.close());
    // The end of the browser is noticed by `close`; a write that comes too late must not end this process.
    for (const stream of [output, input]) stream.on("error", () => this.close());
  }

  session(id: string): Session {
    const events = new EventEmitter();
    events.setMaxListeners(0);
    this.#sessions.set(id, events);
    const send = (method: string, params?: object): Promise<unknown> => this.#send(id, method, params);
    return Object.assign(events, { send }) as unknown as Session;
  }

  /** The target is gone, so its open commands will never be answered. */
  drop(id: string): void {
    this.#sessions.delete(id);
    for (const [key, call] of this.#waiting)
      if (call.session === id) {
        this.#waiting.delete(key);
        call.reject(new Error("The page is gone."));
      }
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    for (const id of [...this.#sessions.keys()]) this.drop(id);
  }

  #send(session: string, method: string, params: object = {}): Promise<unknown> {
    if (this.#closed || !this.#sessions.has(session)) return Promise.reject(new Error("The page is gone."));
    const id = this.#next++;
    const message = { id, method, params, ...(session && { sessionId: session }) };
    this.#output.write(`${JSON.stringify(message)}\0`);
    return new Promise((resolve, reject) => this.#waiting.set(id, { session, resolve, reject }));
  }

  /**
   * All windows share this connection: an error in one listener must not keep the others from getting their messages.
   */
  #read(chunk: Buffer): void {
    const texts: string[] = [];
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      texts.push(Buffer.concat([...this.#parts, chunk.subarray(start, end)]).toString("utf8"));
      this.#parts = [];
      start = end + 1;
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start));
    for (const text of texts) {
      try {
        this.#receive(JSON.parse(text) as Incoming);
      } catch (error) {
        this.#report(error);
      }
    }
  }

  /** Reports each kind of failure once: a page may cause the same one without end. */
  #report(error: unknown): void {
    const message = describeError(error);
    if (!this.#told.has(message)) log("A message from the windows couldn't be handled", error);
    this.#told.add(message);
  }

  #receive(message: Incoming): void {
    if (message.id === undefined) {
      this.#sessions.get(message.sessionId ?? "")?.emit(message.method ?? "", message.params);
      return;
    }
    const call = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) call?.reject(new Error(message.error.message));
    else call?.resolve(message.result);
  }
}
