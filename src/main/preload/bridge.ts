import type { Invoke, OneWay, Push } from "../channels";
import type { BridgeHost } from "../shell/port";
import type { Unsubscribe, VoiceTokenInput } from "./desktop-types";

/** The channels of the table over one host, with the table's types. */
export function bridgeOver(host: BridgeHost) {
  return {
    ask: <Answer>(channel: Invoke<Answer>, input?: unknown) => host.invoke(channel.name, input) as Promise<Answer>,
    tell: (channel: OneWay, payload?: unknown) => host.send(channel.name, payload),
    on: <Payload>(channel: Push<Payload>, listener: (payload: Payload) => void): Unsubscribe => {
      requireFunction(listener, "Listener must be a function.");
      return host.on(channel.name, (payload) => listener(payload as Payload));
    },
  };
}

export function requireFunction(value: unknown, message: string): void {
  if (typeof value !== "function") throw new TypeError(message);
}

/** Copies these members of the value into a new record: nothing else of the page's object crosses the bridge. */
export function pick(value: object | null | undefined, keys: readonly string[]): Record<string, unknown> {
  const source = (value ?? {}) as Record<string, unknown>;
  return Object.fromEntries(keys.filter((key) => source[key] !== undefined).map((key) => [key, source[key]]));
}

export const voiceTokenOptions = (input?: VoiceTokenInput) => pick(input, ["preflight", "refresh"]);
