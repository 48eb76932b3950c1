/*
 * Stands in for a voice client until the real one has loaded, then forwards to it. Until that
 * moment readers get the initial snapshot and levels of 0. Listeners are kept here and notified
 * through a single subscription to the loaded client, so they may subscribe before the start.
 */
import { initialVoiceSnapshot } from "../state/snapshot";
import { INTERRUPTED } from "./action-result";
import type { VoiceActions, VoiceClient } from "./voice-client";

/** A client whose code is loaded when it starts, so that the telephone doesn't delay the first screen. */
export function lazyVoiceClient(load: () => Promise<VoiceClient>): VoiceClient {
  const listeners = new Set<() => void>();
  let client: VoiceClient | undefined;
  let loading: Promise<void> | undefined;
  let disposal: Promise<void> | undefined;

  const notify = () => {
    for (const listener of listeners) listener();
  };
  const begin = async () => {
    const loaded = await load();
    // Disposed while loading: the loaded client is neither kept nor started.
    if (disposal) return;
    client = loaded;
    // Subscribed before starting, so changes made during the start reach the listeners.
    client.subscribe(notify);
    client.start();
  };

  return {
    actions: new Proxy({} as VoiceActions, {
      get:
        (_, name: keyof VoiceActions) =>
        async (...values: never[]) => {
          // An action called while loading waits; one called before the start finds no client and
          // returns INTERRUPTED.
          await loading;
          return client ? (client.actions[name] as (...all: never[]) => unknown)(...values) : INTERRUPTED;
        },
    }),
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    getSnapshot: () => client?.getSnapshot() ?? initialVoiceSnapshot,
    getServerSnapshot: () => initialVoiceSnapshot,
    inputLevel: {
      get current() {
        return client?.inputLevel.current ?? 0;
      },
    },
    getCallOutputLevel: (id) => client?.getCallOutputLevel(id) ?? 0,
    start: () => {
      loading ??= begin();
    },
    dispose: () => (disposal ??= client?.dispose() ?? Promise.resolve()),
  };
}
