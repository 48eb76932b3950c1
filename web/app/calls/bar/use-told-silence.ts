import { api } from "@velto/backend/convex/_generated/api";
import { useVoiceState } from "@velto/voice/react/use-voice";
import type { SnapshotCall } from "@velto/voice/state/snapshot";
import { useMutation } from "convex/react";
import { useEffect, useRef } from "react";

/** A new call is held for a moment, and so is a call when the member answers another one. */
const SETTLED_MS = 300;

/**
 * Tells the backend when this device is silent, since the telephone company can't see that. Others on the call then see
 * that the microphone is off, and a call that the member has set aside is put on hold there too, so that nobody is
 * recorded meanwhile.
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
      // A failure isn't shown, since the member asked for nothing; the next change is sent again.
      tellSilence({ voiceCallId, muted, aside }).catch(() => told.current.delete(voiceCallId));
    };
    const settled = setTimeout(() => {
      for (const call of Object.values(calls)) if (call.status === "open") tell(call);
    }, SETTLED_MS);
    return () => clearTimeout(settled);
  }, [calls, tellSilence]);
}
