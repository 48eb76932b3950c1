import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { useVoice } from "@velto/voice/react/use-voice";
import type { SnapshotCall } from "@velto/voice/state/snapshot";
import { cachedResult } from "@/lib/data/query-client";
import { awaitedColleague } from "@/lib/voice/awaited-colleague";

/** Ends a call. Whoever hands it on, and whose colleague hasn't answered yet, is asked first. */
export function useEndCall(): (call: SnapshotCall) => void {
  const { hangup } = useVoice();
  return ({ id, voiceCallId }) => {
    const awaited = voiceCallId && awaitedColleague(cachedResult(api.voiceCallParticipants.list, { id: voiceCallId }));
    if (!awaited) return void hangup(id);
    toastManager.add({
      id: `end ${id}`,
      type: "error",
      title: "Couldn't End Call",
      description: `${awaited} hasn't answered yet, and the other side would be cut off.`,
      actionProps: { children: "End Call Anyway", onClick: () => void hangup(id) },
    });
  };
}
