import type { LiveCall } from "../preload/desktop-types";
import { hasOnlyKeys, isRecord, type PlainRecord } from "../validation/record";

/** The main process relays these packets: it checks the envelope and reads bodies only where it must. */
export const VOICE_BRIDGE = "velto-voice-v1";
export const UNAVAILABLE = "Voice isn't available right now. Reconnect voice to try again.";

const MAX_VOICE_ID = 256;
const MAX_ERROR = 4096;
const MAX_BODY = 524_288;

export interface VoicePacket extends PlainRecord {
  bridge: typeof VOICE_BRIDGE;
  kind?: "request" | "response" | "event";
  id?: string;
}

export function isVoicePacket(value: unknown): value is VoicePacket {
  if (!isRecord(value) || value.bridge !== VOICE_BRIDGE) return false;
  if ("type" in value) return value.type === "disconnect" && hasOnlyKeys(value, ["bridge", "type"]);
  switch (value.kind) {
    case "request":
      return hasOnlyKeys(value, ["bridge", "kind", "id", "body"]) && isPacketId(value.id) && isCloneSafe(value.body);
    case "response":
      return (
        hasOnlyKeys(value, ["bridge", "kind", "id", "body", "error"]) &&
        isPacketId(value.id) &&
        isErrorText(value.error) &&
        isCloneSafe(value.body)
      );
    case "event":
      return hasOnlyKeys(value, ["bridge", "kind", "body"]) && isCloneSafe(value.body);
    default:
      return false;
  }
}

const isPacketId = (value: unknown) => typeof value === "string" && value.length >= 1 && value.length <= MAX_VOICE_ID;

const isErrorText = (value: unknown) => value === undefined || (typeof value === "string" && value.length <= MAX_ERROR);

function isCloneSafe(body: unknown): boolean {
  try {
    // A function or symbol has no JSON text at all.
    const text = JSON.stringify(body ?? null) as string | undefined;
    return text !== undefined && text.length <= MAX_BODY;
  } catch {
    return false;
  }
}

export const voiceDisconnectedEvent = (): VoicePacket => ({
  bridge: VOICE_BRIDGE,
  kind: "event",
  body: { type: "disconnected" },
});

export const voiceErrorResponse = (id: string, error: string): VoicePacket => ({
  bridge: VOICE_BRIDGE,
  kind: "response",
  id,
  body: null,
  error,
});

/** The calls of a snapshot event, in its order; undefined for any other packet. */
export function snapshotCalls(packet: VoicePacket): LiveCall[] | undefined {
  const { kind, body } = packet;
  if (kind !== "event" || !isRecord(body) || body.type !== "snapshot" || !isRecord(body.snapshot)) return undefined;
  const { calls } = body.snapshot;
  if (!isRecord(calls)) return undefined;
  const list = Object.values(calls);
  return list.every(isCall) ? list : undefined;
}

function isCall(value: unknown): value is LiveCall {
  return (
    isRecord(value) &&
    typeof value.id === "string" &&
    value.id !== "" &&
    typeof value.deviceId === "string" &&
    (value.direction === "inbound" || value.direction === "outbound") &&
    typeof value.held === "boolean" &&
    typeof value.muted === "boolean" &&
    ["creating", "ringing", "connecting", "open", "reconnecting"].includes(value.status as string) &&
    ["displayName", "from", "loanKey", "to", "voiceCallId"].every(
      (key) => value[key] === undefined || typeof value[key] === "string",
    )
  );
}
