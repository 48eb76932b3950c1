/*
 * Pairs requests with responses over any transport that can send and receive messages. Each
 * request gets a random id and waits in `pending` with a timer until a response, the timeout or a
 * close settles it, whichever comes first. Incoming packets are handed on by kind, to the waiting
 * request, the event listener or the request handler. Closing is final, and a send that throws
 * closes the connection too. Two adapters give a MessagePort and the desktop bridge the same
 * transport shape.
 */
import { Schema } from "effect";
import { disconnectMessage, VOICE_BRIDGE } from "./messages";
import { Packet } from "./protocol";

const PATIENCE_MS = 45_000;
const DISCONNECTED = "The voice bridge is disconnected.";

export interface Transport {
  /** May throw when the other side can't be reached. */
  readonly send: (message: unknown) => void;
  /** Returns a function that removes the receiver. */
  readonly listen: (receive: (message: unknown) => void) => () => void;
  readonly close: () => void;
}

export interface RpcOptions {
  /** With this function given, this side answers requests too. */
  readonly onRequest?: (body: unknown) => Promise<unknown>;
  readonly onEvent?: (body: unknown) => void;
  readonly onDisconnected?: () => void;
}

export interface Rpc {
  readonly request: (body: unknown, timeoutMs?: number) => Promise<unknown>;
  readonly emit: (body: unknown) => void;
  readonly close: () => void;
}

interface Pending {
  readonly resolve: (body: unknown) => void;
  readonly reject: (error: Error) => void;
  readonly timer: ReturnType<typeof setTimeout>;
}

const isPacket = Schema.is(Packet);

/**
 * Requests and answers between two pages. Once closed it can't be opened again: make a new one for a new connection.
 */
export function createRpc(transport: Transport, options: RpcOptions = {}): Rpc {
  const pending = new Map<string, Pending>();
  let isClosed = false;

  const off = transport.listen((message) => {
    if (isClosed || !isPacket(message)) return;
    switch (message.kind) {
      case "response":
        return settle(message.id, message.body, message.error);
      case "event":
        return options.onEvent?.(message.body);
      case "request":
        return void answer(message.id, message.body);
      default:
        return message satisfies never;
    }
  });

  function take(id: string): Pending | undefined {
    // Whoever takes an entry first settles it. The entry and its timer go together, so a response
    // that arrives after the timeout finds nothing and is dropped.
    const waiting = pending.get(id);
    pending.delete(id);
    clearTimeout(waiting?.timer);
    return waiting;
  }

  function settle(id: string, body: unknown, error: string | undefined): void {
    const waiting = take(id);
    if (error) waiting?.reject(new Error(error));
    else waiting?.resolve(body);
  }

  async function answer(id: string, body: unknown): Promise<void> {
    // Nothing is sent back without a handler, so the other side's request waits until its own
    // timeout.
    if (!options.onRequest) return;
    const reply = await options.onRequest(body).then(
      (result) => ({ body: result }),
      (error: unknown) => ({
        body: null,
        error: error instanceof Error ? error.message : "Voice request failed.",
      }),
    );
    // The connection may have closed while the handler was working; its result is then dropped.
    if (!isClosed) trySend({ bridge: VOICE_BRIDGE, kind: "response", id, ...reply });
  }

  function trySend(packet: Packet): void {
    try {
      transport.send(packet);
    } catch {
      close();
    }
  }

  function close(): void {
    if (isClosed) return;
    // Set before the steps below, so that a call back into `close` from the transport or from
    // `onDisconnected` returns at once.
    isClosed = true;
    off();
    transport.close();
    for (const id of [...pending.keys()]) take(id)?.reject(new Error(DISCONNECTED));
    options.onDisconnected?.();
  }

  return {
    request: (body, timeoutMs = PATIENCE_MS) =>
      new Promise((resolve, reject) => {
        if (isClosed) return reject(new Error(DISCONNECTED));
        const id = crypto.randomUUID();
        const late = () => take(id)?.reject(new Error("The voice bridge took too long to respond."));
        // Stored before sending, so that even a response that arrives during `send` finds its
        // request.
        pending.set(id, { resolve, reject, timer: setTimeout(late, timeoutMs) });
        try {
          transport.send({ bridge: VOICE_BRIDGE, kind: "request", id, body });
        } catch (error) {
          // Taken before `close`, which would otherwise reject this request with the general
          // disconnected message and hide the transport's own error.
          take(id)?.reject(error as Error);
          close();
        }
      }),
    emit: (body) => {
      if (!isClosed) trySend({ bridge: VOICE_BRIDGE, kind: "event", body });
    },
    close,
  };
}

export const messagePortTransport = (port: MessagePort): Transport => ({
  send: (message) => port.postMessage(message),
  listen: (receive) => {
    const hear = ({ data }: MessageEvent<unknown>) => receive(data);
    port.addEventListener("message", hear);
    // A port holds its messages back until it is started, and `addEventListener`, unlike setting
    // `onmessage`, doesn't start it.
    port.start();
    return () => port.removeEventListener("message", hear);
  },
  close: () => closeMessagePort(port),
});

/** Tells the other side first, because a port isn't notified when its partner closes. */
export function closeMessagePort(port: MessagePort): void {
  try {
    port.postMessage(disconnectMessage);
  } finally {
    // In `finally`, so that the port is closed even when the farewell can't be posted.
    port.close();
  }
}

/** The part of the desktop bridge that voice uses. */
export interface VoiceBridge {
  readonly voiceSend: (packet: unknown) => void;
  readonly onVoiceMessage: (listener: (packet: unknown) => void) => () => void;
}

export const desktopTransport = ({ voiceSend, onVoiceMessage }: VoiceBridge): Transport => ({
  send: voiceSend,
  listen: onVoiceMessage,
  // There is no channel of its own to close; `createRpc` has already removed its listener by the
  // time it calls this.
  close: () => undefined,
});
