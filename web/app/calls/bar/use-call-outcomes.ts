import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { useVoiceState } from "@velto/voice/react/use-voice";
import type { SnapshotCall } from "@velto/voice/state/snapshot";
import { type ConvexReactClient, useConvex } from "convex/react";
import { useEffect, useRef } from "react";

/** The telephone company reports the reason a moment after the call has ended. */
const LONGEST_NEWS = 10_000;

const SENTENCES: Record<string, (name: string) => string> = {
  busy: (name) => (name ? `${name}'s line is busy.` : "The line is busy."),
  no_answer: (name) => (name ? `${name} didn't answer.` : "Nobody answered."),
  failed: () => "This number can't be reached.",
};

/** Tells the member why the other party didn't answer, because the call disappears from the bar at the same time. */
export function useCallOutcomes(): void {
  const calls = useVoiceState((snapshot) => snapshot.calls);
  const client = useConvex();
  const live = useRef<SnapshotCall[]>([]);
  useEffect(() => {
    const gone = live.current.filter(({ id }) => !calls[id]);
    live.current = Object.values(calls);
    for (const { direction, voiceCallId } of gone)
      if (direction === "outbound" && voiceCallId) tellOutcome(client, voiceCallId);
  }, [calls, client]);
}

function tellOutcome(client: ConvexReactClient, id: string): void {
  const watch = client.watchQuery(api.voiceCalls.getCallInfo, { id });
  const look = () => {
    const info = watch.localQueryResult();
    if (info?.voiceCall.status !== "completed") return;
    end();
    const sentence = SENTENCES[info.voiceCall.terminalStatus ?? ""]?.(info.displayName);
    if (sentence) toastManager.add({ type: "info", title: "Call Not Connected", description: sentence });
  };
  const stop = watch.onUpdate(look);
  const timer = setTimeout(() => end(), LONGEST_NEWS);
  const end = () => {
    stop();
    clearTimeout(timer);
  };
  look();
}
