import { api } from "@velto/backend/convex/_generated/api";
import { useVoiceState } from "@velto/voice/react/use-voice";
import { useMutation } from "convex/react";
import { useEffect, useRef } from "react";

/** Others on a call see that the member's microphone is off: the telephone company can't tell them. */
export function useToldMute(): void {
  const calls = useVoiceState((snapshot) => snapshot.calls);
  const tellMuted = useMutation(api.voiceCallParticipants.tellMuted);
  const told = useRef(new Map<string, boolean>());
  useEffect(() => {
    for (const { voiceCallId, muted, status } of Object.values(calls)) {
      if (!voiceCallId || status !== "open" || (told.current.get(voiceCallId) ?? false) === muted) continue;
      told.current.set(voiceCallId, muted);
      // Nothing that the member asked for: the next press tells it again.
      tellMuted({ voiceCallId, muted }).catch(() => told.current.delete(voiceCallId));
    }
  }, [calls, tellMuted]);
}
