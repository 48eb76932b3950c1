import { useContext, useMemo, useState, useSyncExternalStore } from "react";
import type { VoiceActions, VoiceClient } from "../client/voice-client";
import type { VoiceSnapshot } from "../state/snapshot";
import { VoiceContext } from "./voice-provider";

function useClient(binding: string): VoiceClient {
  const client = useContext(VoiceContext);
  if (!client) throw new Error(`${binding} requires VoiceProvider.`);
  return client;
}

/**
 * The member's actions on calls and sound devices. None of them throws: failures become the snapshot's latest issue.
 */
export const useVoice = (): VoiceActions => useClient("useVoice").actions;

/** Selects a part of the voice snapshot; the component renders again only when that part changes. */
export function useVoiceState<Selected>(
  selector: (snapshot: VoiceSnapshot) => Selected,
  isEqual: (one: Selected, other: Selected) => boolean = Object.is,
): Selected {
  const client = useClient("useVoiceState");
  const [select] = useState(makeSelection<Selected>);
  return useSyncExternalStore(
    client.subscribe,
    () => select(client.getSnapshot(), selector, isEqual),
    () => select(client.getServerSnapshot(), selector, isEqual),
  );
}

/** Returns the same object as before while its content is equal. */
function makeSelection<Selected>() {
  let last: { readonly value: Selected } | undefined;
  return (
    snapshot: VoiceSnapshot,
    selector: (snapshot: VoiceSnapshot) => Selected,
    isEqual: (one: Selected, other: Selected) => boolean,
  ): Selected => {
    const value = selector(snapshot);
    if (!last || !isEqual(last.value, value)) last = { value };
    return last.value;
  };
}

/** How loud something is now. Read it with a timer of your own: it causes no rendering. */
export interface LiveLevel {
  readonly current: number;
}

export const useVoiceInputLevel = (): LiveLevel => useClient("useVoiceInputLevel").inputLevel;

export function useVoiceCallOutputLevel(id: string): LiveLevel {
  const client = useClient("useVoiceCallOutputLevel");
  return useMemo(
    () => ({
      get current() {
        return client.getCallOutputLevel(id);
      },
    }),
    [client, id],
  );
}
