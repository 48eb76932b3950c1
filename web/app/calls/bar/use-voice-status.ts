import { useVoice, useVoiceState } from "@velto/voice/react/use-voice";
import { useVoiceAvailability } from "@/lib/voice/use-voice-availability";
import { describeVoice, type Recovery, type VoiceStatus } from "./voice-status";

/** The step that would bring voice back, ready for a menu or a notice. */
export interface RecoveryStep {
  label: string;
  run: () => void;
}

/** How voice is doing, in one sentence, with the step that would bring it back. */
export function useVoiceStatus(): VoiceStatus & { step: RecoveryStep | undefined } {
  const { recoverMicrophone, recoverReceiver } = useVoice();
  const status = describeVoice(useVoiceAvailability(), {
    receiver: useVoiceState(({ receiver }) => receiver),
    receiverIssue: useVoiceState(({ receiverIssue }) => receiverIssue),
    microphone: useVoiceState(({ microphone }) => microphone),
    microphoneIssue: useVoiceState(({ microphoneIssue }) => microphoneIssue),
  });
  const steps: Record<Recovery, RecoveryStep> = {
    reload: { label: "Reload Velto", run: () => location.reload() },
    microphone: { label: "Enable Microphone", run: () => void recoverMicrophone() },
    reconnect: { label: "Reconnect Voice", run: () => void recoverReceiver() },
  };
  return { ...status, step: status.recovery && steps[status.recovery] };
}
