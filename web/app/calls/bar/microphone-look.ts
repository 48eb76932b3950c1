import type { OrbState } from "@velto/ui/lib/pictures/orb-energy";
import type { SnapshotCall, VoiceSnapshot } from "@velto/voice/state/snapshot";
import type { VoiceStatus } from "./voice-status";

interface Look {
  state: OrbState;
  label: string;
}

const ORB_STATE: Record<VoiceStatus["state"], OrbState> = {
  disabled: "disabled",
  error: "error",
  offline: "disabled",
  ready: "idle",
  starting: "connecting",
};

/** Decides the look of the ring around the headphones. */
export function microphoneLook(
  { state, title }: Pick<VoiceStatus, "state" | "title">,
  {
    preflight,
    inputDevices,
    calls,
    activeCallId,
  }: Pick<VoiceSnapshot, "preflight" | "inputDevices" | "calls" | "activeCallId">,
): Look {
  const active = activeCallId ? calls[activeCallId] : undefined;
  if (state === "ready" && preflight === "running") return { state: "thinking", label: "Running Rididarazo" };
  if (state === "ready" && active && !active.held) return callLook(active, inputDevices.length > 0);
  return { state: ORB_STATE[state], label: title };
}

function callLook({ status, muted }: SnapshotCall, hasMicrophone: boolean): Look {
  if (status === "reconnecting") return { state: "connecting", label: "Call Reconnecting" };
  if (status !== "open") return { state: "connecting", label: "Call Connecting" };
  if (!hasMicrophone) return { state: "error", label: "No Microphone" };
  return muted ? { state: "disabled", label: "Microphone Muted" } : { state: "listening", label: "Microphone Active" };
}
