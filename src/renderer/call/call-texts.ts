import { parseAnyPhone } from "@velto/utils/phone";
import type { CallState, LiveCall } from "../../main/preload/desktop-types";

export const isIncoming = ({ direction, status }: LiveCall): boolean => direction === "inbound" && status === "ringing";

/** "0:07", "75:03". */
function formatElapsed(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

function statusOf({ call, startedAt }: CallState, now: number): string {
  switch (call.status) {
    case "creating":
    case "connecting":
      return "Connecting…";
    case "ringing":
      return isIncoming(call) ? "Incoming Call" : "Ringing…";
    case "open":
      return call.held ? "Inactive Call" : formatElapsed(startedAt === null ? 0 : now - startedAt);
    case "reconnecting":
      return "Reconnecting…";
    default:
      return call.status satisfies never;
  }
}

/** The two lines of the window: the caller's name, and the state of the call. */
export function callTexts(state: CallState, displayName: string | undefined, now: number) {
  const { call } = state;
  const phone = parseAnyPhone(call.direction === "inbound" ? call.from : call.to)?.formatted;
  const caller = displayName || call.displayName;
  const name = parseAnyPhone(caller)?.formatted ?? (caller || phone || "Unknown Caller");
  const status = statusOf(state, now);
  return { name, description: phone && phone !== name ? `${status} · ${phone}` : status };
}
