import { toastManager } from "@velto/ui/components/toast";
import { useEffect } from "react";
import { convex } from "@/lib/data/backend-client";
import { comeBack } from "@/lib/data/come-back";

const ID = "connection";
const LOOK_EVERY = 2000;
/**
 * Looks without an answer before the notice shows: a service that restarts takes some seconds, and members needn't hear
 * of that.
 */
const PATIENCE = 5;

/** Says that changes wait: on the screen they look as if they were stored. */
export function ConnectionNotice({ isSignedIn }: { isSignedIn: boolean }) {
  useEffect(() => {
    let silence = 0;
    let oldest: number | undefined;
    const look = () => {
      // Asked before sign-in, the client would connect without the member's session, and the connection would break
      // with their first change.
      const line = isSignedIn ? convex.connectionState() : undefined;
      const before = oldest;
      if (line && !line.isWebSocketConnected) void comeBack();
      // Actions may take their time.
      oldest = line?.inflightActions ? undefined : line?.timeOfOldestInflightRequest?.getTime();
      if (!line?.isWebSocketConnected || (oldest !== undefined && oldest === before)) {
        silence += 1;
        if (silence !== PATIENCE) return;
        const description = "Velto keeps what you change and saves it once it is connected again.";
        toastManager.add({ id: ID, type: "error", title: "No Connection", description, timeout: 0 });
      } else {
        if (silence >= PATIENCE) toastManager.close(ID);
        silence = 0;
      }
    };
    const timer = setInterval(look, LOOK_EVERY);
    return () => {
      clearInterval(timer);
      toastManager.close(ID);
    };
  }, [isSignedIn]);
  return null;
}
