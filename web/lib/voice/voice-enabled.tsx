import { type ReactNode, useLayoutEffect } from "react";
import { useVoiceEnabled } from "./use-voice-availability";

/** Shows its children only where the member can call. */
export function VoiceEnabled({ children }: { children?: ReactNode }) {
  return useVoiceEnabled() ? children : null;
}

interface VoiceAvailabilityProps {
  setEnabled: (enabled: boolean) => void;
}

/** Tells, before anything is painted, whether the member can call, and takes it back when it goes. */
export function VoiceAvailability({ setEnabled }: VoiceAvailabilityProps) {
  const isEnabled = useVoiceEnabled();
  useLayoutEffect(() => {
    setEnabled(isEnabled);
    return () => setEnabled(false);
  }, [isEnabled, setEnabled]);
  return null;
}
