import { useContext, useMemo, useState, useSyncExternalStore } from "react";
import type { VoiceActions, VoiceClient } from "../client/voice-client";
import type { VoiceSnapshot } from "../state/snapshot";
import { VoiceContext } from "./voice-provider";

function useClient(binding: string): VoiceClient {
  const client = useContext(VoiceContext);
  if (!client) throw new Error(`${binding} requires VoiceProvider.`);
  return client;
}

/** What the member can do with calls and sound devices. Nothing of it ever fails: see the snapshot's latest issue. */
export const useVoice = (): VoiceActions => useClient("useVoice").actions;

/** A part of what is known of voice; draws again only when that part changes. */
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

/** Gives the same value as before for as long as it means the same. */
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

/** How loud something is at this moment. Read it on a clock of your own: it never draws anything again. */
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
