import { Context, Effect, Layer, Option, type Scope, Stream, SubscriptionRef } from "effect";
import { Microphone } from "../audio/microphone";
import { Speakers } from "../audio/speakers";
import { CallsManager } from "../calls/calls-manager";
import { MainDevice } from "../devices/main-device";
import { initialVoiceSnapshot } from "../state/snapshot";
import { VoiceState } from "../state/voice-state";
import { Preflight } from "./preflight";

export interface ExternalStore<Value> {
  readonly getServerSnapshot: () => Value;
  readonly getSnapshot: () => Value;
  /** Returns a function that removes the listener. */
  readonly subscribe: (listener: () => void) => () => void;
}

/** Makes the cell readable as a store for user interfaces while the scope is open. */
export const toExternalStore: <Value>(
  ref: SubscriptionRef.SubscriptionRef<Value>,
  serverSnapshot: Value,
) => Effect.Effect<ExternalStore<Value>, never, Scope.Scope> = Effect.fn("Voice.toExternalStore")(
  function* (ref, serverSnapshot) {
    const listeners = new Set<() => void>();
    yield* Effect.addFinalizer(() => Effect.sync(() => listeners.clear()));
    yield* SubscriptionRef.changes(ref).pipe(
      Stream.runForEach(() =>
        Effect.sync(() => {
          for (const listener of listeners) listener();
        }),
      ),
      Effect.forkScoped,
    );
    return {
      getServerSnapshot: () => serverSnapshot,
      getSnapshot: () => SubscriptionRef.getUnsafe(ref),
      subscribe: (listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    };
  },
);

const make = Effect.gen(function* () {
  const { ref, report } = yield* VoiceState;
  const calls = yield* CallsManager;
  const microphone = yield* Microphone;
  const speakers = yield* Speakers;
  const { recover } = yield* MainDevice;
  const preflight = yield* Preflight;
  return {
    accept: calls.accept,
    connectIsolated: calls.connectIsolated,
    hangup: calls.hangup,
    placeCall: calls.placeCall,
    reject: calls.reject,
    sendDigits: calls.sendDigits,
    setActiveCall: calls.setActive,
    setMuted: calls.setMuted,
    startCall: calls.startCall,
    transcribeCall: calls.transcribeCall,
    recoverReceiver: recover,
    runPreflight: preflight.run,
    cancelPreflight: preflight.cancel,
    recoverMicrophone: microphone.recover,
    refreshInputDevices: microphone.refresh,
    selectInputDevice: microphone.select,
    selectOutputDevice: speakers.select,
    initializeAudio: microphone.initialized,
    inputLevel: microphone.level,
    getCallOutputLevel: microphone.getCallOutputLevel,
    clearIssue: () =>
      SubscriptionRef.updateSome(ref, (snapshot) =>
        snapshot.latestIssue ? Option.some({ ...snapshot, latestIssue: null }) : Option.none(),
      ),
    report,
    state: ref,
    store: yield* toExternalStore(ref, initialVoiceSnapshot),
  };
});

/** What hosts may ask of the runtime. */
export class Voice extends Context.Service<Voice, Effect.Success<typeof make>>()("@velto/voice/Voice") {
  static readonly layer = Layer.effect(Voice, make);
}
