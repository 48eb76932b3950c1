import { api } from "@velto/backend/convex/_generated/api";
import { useVoiceState } from "@velto/voice/react/use-voice";
import type { SnapshotCall } from "@velto/voice/state/snapshot";
import { useMutation } from "convex/react";
import { useEffect, useRef } from "react";

/** A call is set aside for a moment whenever it begins or another one is answered. */
const SETTLED_MS = 300;

/**
 * Tells whether the member's device is silent, which the telephone company can't see: others read that the microphone is off,
 * and a call that was set aside for another one is on hold there too, so that nobody is recorded meanwhile.
 */
export function useToldSilence(): void {
  const calls = useVoiceState((snapshot) => snapshot.calls);
  const tellSilence = useMutation(api.voiceCallParticipants.tellSilence);
  const told = useRef(new Map<string, string>());
  useEffect(() => {
    const tell = ({ voiceCallId, muted, held: aside }: SnapshotCall) => {
      const state = `${muted} ${aside}`;
      if (!voiceCallId || told.current.get(voiceCallId) === state) return;
      told.current.set(voiceCallId, state);
      // Nothing that the member asked for: the next change tells it again.
      tellSilence({ voiceCallId, muted, aside }).catch(() => told.current.delete(voiceCallId));
    };
    const settled = setTimeout(() => {
      for (const call of Object.values(calls)) if (call.status === "open") tell(call);
    }, SETTLED_MS);
    return () => clearTimeout(settled);
  }, [calls, tellSilence]);
}
