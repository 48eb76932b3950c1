import { createContext, type ReactNode, useEffect, useMemo } from "react";
import type { VoiceClient } from "../client/voice-client";

export const VoiceContext = createContext<VoiceClient | null>(null);

interface VoiceProviderProps {
  children?: ReactNode;
  /** Names the session: another one takes another client. */
  sessionKey: string;
  /** False: there is a client, but it never starts and every action answers "interrupted". */
  enabled?: boolean;
  /** Makes a client that isn't started yet. */
  createClient: () => VoiceClient;
}

/** Gives the screens below one voice client for each session. */
export function VoiceProvider({ children, sessionKey, enabled = true, createClient }: VoiceProviderProps) {
  // A client that has ended can't begin again, so each turn of the switch takes a new one.
  const { client, isWanted } = useMemo(
    () => ({ client: createClient(), isWanted: enabled, sessionKey }),
    [enabled, sessionKey, createClient],
  );
  useEffect(() => {
    if (isWanted) client.start();
    return () => void client.dispose();
  }, [client, isWanted]);

  return <VoiceContext value={client}>{children}</VoiceContext>;
}
