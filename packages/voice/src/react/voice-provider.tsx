import { createContext, type ReactNode, useEffect, useState } from "react";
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
  // A client that has ended can't begin again, so each turn of the switch takes a new one. Not by `useMemo`: that may keep
  // a client whose switch has turned.
  const make = () => ({ client: createClient(), enabled, sessionKey, createClient });
  const [turn, setTurn] = useState(make);
  const isOver = turn.enabled !== enabled || turn.sessionKey !== sessionKey || turn.createClient !== createClient;
  if (isOver) setTurn(make());
  useEffect(() => {
    if (turn.enabled) turn.client.start();
    return () => void turn.client.dispose();
  }, [turn]);

  return <VoiceContext value={turn.client}>{children}</VoiceContext>;
}
