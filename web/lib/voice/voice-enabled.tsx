import { type ReactNode, useLayoutEffect } from "react";
import { useVoiceEnabled } from "./use-voice-availability";

/** Shows its children only where the member can call. */
export function VoiceEnabled({ children }: { children?: ReactNode }) {
  return useVoiceEnabled() ? children : null;
}

interface VoiceAvailabilityProps {
  setEnabled: (enabled: boolean) => void;
}

/** Reports before the first paint whether the member can call, and resets that when it unmounts. */
export function VoiceAvailability({ setEnabled }: VoiceAvailabilityProps) {
  const isEnabled = useVoiceEnabled();
  useLayoutEffect(() => {
    setEnabled(isEnabled);
    return () => setEnabled(false);
  }, [isEnabled, setEnabled]);
  return null;
}
