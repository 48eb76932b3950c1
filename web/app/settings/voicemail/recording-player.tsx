import { Audio } from "@velto/ui/components/audio";
import { useMemo, useSyncExternalStore } from "react";

/** An address for the recording, valid while it is being played. */
function addressOf(blob: Blob) {
  let address: string | null = null;
  return {
    read: () => address,
    hold: () => {
      const created = URL.createObjectURL(blob);
      address = created;
      return () => {
        address = null;
        URL.revokeObjectURL(created);
      };
    },
  };
}

/** Plays a recording that isn't stored yet. */
export function RecordingPlayer({ blob }: { blob: Blob }) {
  const { hold, read } = useMemo(() => addressOf(blob), [blob]);
  const address = useSyncExternalStore(hold, read);
  return address ? <Audio src={address} hideDropdown /> : <div className="h-9" />;
}
