/*
 * Carries JSON messages between the device and the exchange over a WebSocket that it opens itself.
 * `send` writes at once on an open socket and queues otherwise; each new socket says hello first
 * and then empties the queue. A broken socket is replaced until RECONNECT_MS has passed since the
 * break, after which the line closes and reports the loss once.
 */
import { type DeviceMessage, EXCHANGE_CODES, type ExchangeError, type ExchangeMessage, RECONNECT_MS } from "./protocol";

/** Leaves time to fetch a fresh token after the old one was refused. */
const RETRY_MS = 1000;

export interface LineEvents {
  /** The calls that this device holds. */
  readonly legs: () => string[];
  readonly onMessage: (message: ExchangeMessage) => void;
  readonly onBroken: () => void;
  /** The line is lost for good. */
  readonly onLost: (error: ExchangeError) => void;
}

/** The socket to the exchange. After an interruption it reconnects for a while and then sends what was waiting. */
export class ExchangeLine {
  private readonly address: string;
  private readonly events: LineEvents;
  private socket: WebSocket | undefined;
  private waiting: DeviceMessage[] = [];
  private retry: ReturnType<typeof setTimeout> | undefined;
  /**
   * Start of the current interruption. Only a welcome clears it, so sockets that open and close
   * again without one don't extend the time limit.
   */
  private brokenAt: number | undefined;
  private isClosed = false;
  token: string;

  constructor(address: string, token: string, events: LineEvents) {
    this.address = address;
    this.token = token;
    this.events = events;
    this.open();
  }

  private open(): void {
    const socket = new WebSocket(this.address);
    this.socket = socket;
    socket.addEventListener("open", () => {
      this.say({ type: "hello", token: this.token, legs: this.events.legs() });
      for (const late of this.waiting.splice(0)) this.say(late);
    });
    socket.addEventListener("message", ({ data }: MessageEvent<string>) => {
      const message = JSON.parse(data) as ExchangeMessage;
      if (message.type === "welcome") this.brokenAt = undefined;
      if (message.type === "error" && message.error.code === EXCHANGE_CODES.invalid) this.lose(message.error);
      else this.events.onMessage(message);
    });
    socket.addEventListener("close", () => this.break());
  }

  private break(): void {
    if (this.isClosed) return;
    this.socket = undefined;
    if (this.brokenAt === undefined) {
      this.brokenAt = Date.now();
      this.events.onBroken();
    }
    // With a limit of 10,000 ms, a close 9,500 ms after the break still gets another try one
    // second later; one at 10,000 ms gives up.
    if (Date.now() - this.brokenAt < RECONNECT_MS) this.retry = setTimeout(() => this.open(), RETRY_MS);
    else this.lose({ code: EXCHANGE_CODES.lost, message: "The exchange can't be reached." });
  }

  private lose(error: ExchangeError): void {
    if (this.isClosed) return;
    // Closing first sets `isClosed`, so the socket's own close event doesn't start another retry.
    this.close();
    this.events.onLost(error);
  }

  private say(message: DeviceMessage): void {
    this.socket?.send(JSON.stringify(message));
  }

  send(message: DeviceMessage): void {
    if (this.isClosed) return;
    if (this.socket?.readyState === WebSocket.OPEN) this.say(message);
    else this.waiting.push(message);
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.retry);
    this.socket?.close();
  }
}
