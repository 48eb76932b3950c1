import type { OrbState } from "@velto/ui/lib/orb-energy";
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

/** What the ring around the headphones says. */
export function microphoneLook(
  { state, title }: Pick<VoiceStatus, "state" | "title">,
  preflight: VoiceSnapshot["preflight"],
  active: SnapshotCall | undefined,
): Look {
  if (state === "ready" && preflight === "running") return { state: "thinking", label: "Running Rididarazo" };
  if (state === "ready" && active && !active.held) return callLook(active);
  return { state: ORB_STATE[state], label: title };
}

function callLook({ status, muted }: SnapshotCall): Look {
  if (status === "reconnecting") return { state: "connecting", label: "Call Reconnecting" };
  if (status !== "open") return { state: "connecting", label: "Call Connecting" };
  return muted ? { state: "disabled", label: "Microphone Muted" } : { state: "listening", label: "Microphone Active" };
}
