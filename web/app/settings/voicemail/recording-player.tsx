import { Audio } from "@velto/ui/components/audio";
import { useMemo, useSyncExternalStore } from "react";

/** An address for as long as somebody plays from it. */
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

/** Plays a recording that no store has yet. */
export function RecordingPlayer({ blob }: { blob: Blob }) {
  const { hold, read } = useMemo(() => addressOf(blob), [blob]);
  const address = useSyncExternalStore(hold, read);
  return address ? <Audio src={address} hideDropdown /> : <div className="h-9" />;
}
