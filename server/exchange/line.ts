/*
 * Guards and orders the messages of one socket. A device must first say hello with a valid token,
 * which creates its line; from then on its messages go to onMessage, and the closing of the socket
 * to onLost. Later tokens renew the expiry and must belong to the same member.
 */
import type { DeviceMessage, ExchangeError, ExchangeMessage } from "@velto/voice/exchange/protocol";
import { EXCHANGE_CODES } from "@velto/voice/exchange/protocol";
import type { WebSocket } from "ws";
import type { TokenReader } from "./token";

const HELLO_MS = 5000;

const EXPIRED = { code: EXCHANGE_CODES.expired, message: "The access token has expired." };
const INVALID = { code: EXCHANGE_CODES.invalid, message: "The access token isn't valid." };

/** One device's socket. */
export interface Line {
  readonly membershipId: string;
  send(message: ExchangeMessage): void;
}

export interface LineEvents {
  readonly onMessage: (line: Line, message: DeviceMessage) => void;
  readonly onLost: (line: Line) => void;
}

/** Talks to a device once its token is valid. An expired token ends nothing: the device is asked for a fresh one. */
export function serveLine(socket: WebSocket, readToken: TokenReader, { onMessage, onLost }: LineEvents): void {
  let line: Line | undefined;
  let expiry: ReturnType<typeof setTimeout> | undefined;
  const send = (message: ExchangeMessage) => {
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message));
  };
  // The error goes out before the close, since send does nothing on a closing socket. The
  // undefined result lets identify return a refusal directly.
  const refuse = (error: ExchangeError): undefined => {
    send({ type: "error", error });
    socket.close();
  };
  const silent = setTimeout(() => socket.close(), HELLO_MS);

  /** Returns the token's member, or nothing when the token was refused. */
  async function identify(token: string): Promise<string | undefined> {
    const holder = await readToken(token);
    if (holder === "expired") return refuse(EXPIRED);
    if (holder === "invalid" || (line && line.membershipId !== holder.membershipId)) return refuse(INVALID);
    clearTimeout(expiry);
    // A token that runs out only triggers a notice, while one that has already expired when it is
    // sent is refused and closes the socket.
    expiry = setTimeout(() => send({ type: "error", error: EXPIRED }), Math.max(0, holder.expiresAt - Date.now()));
    return holder.membershipId;
  }

  async function receive(message: DeviceMessage): Promise<void> {
    if (message.type === "token") await identify(message.token);
    if (message.type === "hello") {
      const membershipId = await identify(message.token);
      if (!membershipId) return;
      clearTimeout(silent);
      line = { membershipId, send };
    }
    if (line) onMessage(line, message);
  }

  // Messages are handled one after another, because reading a token takes time: a message sent
  // right behind hello would otherwise find no line and be dropped. Text that isn't JSON ends in
  // the catch and closes the socket.
  let last = Promise.resolve();
  socket.on("message", (data) => {
    last = last
      .then(() => receive(JSON.parse((data as Buffer).toString()) as DeviceMessage))
      .catch(() => socket.close());
  });
  socket.on("error", () => socket.close());
  socket.on("close", () => {
    clearTimeout(silent);
    clearTimeout(expiry);
    if (line) onLost(line);
  });
}
