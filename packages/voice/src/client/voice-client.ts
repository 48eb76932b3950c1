/*
 * Wraps the voice runtime in a plain object with promises, a snapshot and listeners, for code that
 * doesn't use Effect. Starting runs a long-lived effect that copies each change of the voice store
 * into a local snapshot and notifies the listeners. Actions run as separate effects on the same
 * runtime and turn every outcome into a result. The local snapshot also lets failures of the
 * runtime itself be shown when the store can't report them. Disposal is final: it returns to the
 * initial snapshot and drops the listeners.
 */
import { Cause, Effect, Exit } from "effect";
import { Voice } from "../services/voice";
import type { StartCallArgs } from "../state/call-schemas";
import type { VoiceError, VoiceIssue } from "../state/errors";
import { initialVoiceSnapshot, type VoiceSnapshot } from "../state/snapshot";
import { describeFailure } from "../state/voice-state";
import { INTERRUPTED, SUCCESS, type VoiceActionResult } from "./action-result";
import { createVoiceRuntime, type VoiceRuntime } from "./voice-runtime";

type Action<Arguments extends unknown[] = []> = (...values: Arguments) => Promise<VoiceActionResult>;

/** Creates the call's record and returns its id. The signal fires if the call ends first. */
export type CreateCall = (signal: AbortSignal) => Promise<string>;

/** No action throws: a failure is returned as a result and becomes the snapshot's latest issue. */
export interface VoiceActions {
  readonly accept: Action<[id: string]>;
  readonly cancelPreflight: Action;
  readonly clearIssue: Action;
  readonly hangup: Action<[id: string]>;
  readonly placeCall: Action<[args: { to: string; voiceCallId: string }]>;
  readonly recoverMicrophone: Action;
  readonly recoverReceiver: Action;
  readonly refreshInputDevices: Action;
  readonly reject: Action<[id: string]>;
  readonly runPreflight: Action;
  readonly selectInputDevice: Action<[deviceId: string]>;
  readonly selectOutputDevice: Action<[deviceId: string]>;
  readonly sendDigits: Action<[id: string, digits: string]>;
  readonly setActiveCall: Action<[id: string | null]>;
  readonly setMuted: Action<[id: string, muted: boolean]>;
  readonly startCall: Action<[args: StartCallArgs, create: CreateCall]>;
}

export interface VoiceClient {
  readonly actions: VoiceActions;
  readonly subscribe: (listener: () => void) => () => void;
  readonly getSnapshot: () => VoiceSnapshot;
  readonly getServerSnapshot: () => VoiceSnapshot;
  /** The member's own loudness now, from 0 to 1. */
  readonly inputLevel: { readonly current: number };
  readonly getCallOutputLevel: (id: string) => number;
  readonly start: () => void;
  readonly dispose: () => Promise<void>;
}

/** The runtime as a plain object. It can be started only once; a new session needs a new client. */
export function createVoiceClient(runtime: VoiceRuntime = createVoiceRuntime()): VoiceClient {
  const listeners = new Set<() => void>();
  let snapshot = initialVoiceSnapshot;
  // Undefined until the services are built; the level readers return 0 meanwhile.
  let levels: Pick<Voice["Service"], "inputLevel" | "getCallOutputLevel"> | undefined;
  let isStarted = false;
  // Set as soon as disposal begins, which turns away new actions and silences the levels before
  // the services are released.
  let disposal: Promise<void> | undefined;

  const notify = () => {
    for (const listener of listeners) listener();
  };

  // Handles failures that the voice service didn't report itself, such as a defect or services
  // that couldn't be built. The issue is written straight into the local snapshot.
  function fail(failure: Cause.Cause<unknown>, operation: "action" | "startup" | "shutdown"): VoiceActionResult {
    // An interruption alone is no fault, so it leaves the snapshot untouched and logs nothing.
    if (Cause.hasInterruptsOnly(failure)) return INTERRUPTED;
    const issue: VoiceIssue = { kind: "unexpected", cause: failure };
    // A failed startup also marks the receiver as failed, so it doesn't seem to be still starting.
    snapshot = {
      ...snapshot,
      latestIssue: issue,
      ...(operation === "startup" && { receiver: "error", receiverIssue: issue }),
    };
    console.error("[voice] Unexpected runtime failure", describeFailure(failure));
    notify();
    return { status: "failure", issue };
  }

  const action =
    <Arguments extends unknown[]>(
      command: (voice: Voice["Service"], ...values: Arguments) => Effect.Effect<unknown, VoiceError>,
    ): Action<Arguments> =>
    async (...values) => {
      // Without a start there is nothing following the store, so an action before it does nothing
      // instead of building the services by itself.
      if (!isStarted || disposal) return INTERRUPTED;
      const run = Effect.gen(function* () {
        const voice = yield* Voice;
        // The command's failure is caught as a value here, so the voice service can report it.
        // What still fails outside this line goes to fail below.
        const ended = yield* Effect.exit(command(voice, ...values));
        if (Exit.isSuccess(ended)) return SUCCESS;
        const issue = yield* voice.report(ended.cause);
        // When the report yields no issue, the action counts as interrupted.
        return issue ? ({ status: "failure", issue } as const) : INTERRUPTED;
      });
      const ended = await runtime.runPromiseExit(run);
      return Exit.isSuccess(ended) ? ended.value : fail(ended.cause, "action");
    };

  const follow = Effect.gen(function* () {
    const voice = yield* Voice;
    levels = voice;
    const publish = () => {
      snapshot = voice.store.getSnapshot();
      notify();
    };
    // The subscription lasts as long as this effect, which never finishes by itself, and is
    // removed when it is interrupted.
    yield* Effect.acquireRelease(
      Effect.sync(() => voice.store.subscribe(publish)),
      (off) => Effect.sync(off),
    );
    // Changes made before the subscription told nobody, so the current state is published once by
    // hand.
    publish();
    yield* Effect.never;
  }).pipe(Effect.scoped);

  return {
    actions: {
      accept: action((voice, id) => voice.accept(id)),
      cancelPreflight: action((voice) => voice.cancelPreflight()),
      clearIssue: action((voice) => voice.clearIssue()),
      hangup: action((voice, id) => voice.hangup(id)),
      placeCall: action((voice, args) => voice.placeCall(args)),
      recoverMicrophone: action((voice) => voice.recoverMicrophone()),
      recoverReceiver: action((voice) => voice.recoverReceiver()),
      refreshInputDevices: action((voice) => voice.refreshInputDevices()),
      reject: action((voice, id) => voice.reject(id)),
      runPreflight: action((voice) => voice.runPreflight()),
      selectInputDevice: action((voice, deviceId) => voice.selectInputDevice(deviceId)),
      selectOutputDevice: action((voice, deviceId) => voice.selectOutputDevice(deviceId)),
      sendDigits: action((voice, id, digits) => voice.sendDigits(id, digits)),
      setActiveCall: action((voice, id) => voice.setActiveCall(id)),
      setMuted: action((voice, id, muted) => voice.setMuted(id, muted)),
      startCall: action((voice, args, create) => voice.startCall(args, create)),
    },
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    getSnapshot: () => snapshot,
    getServerSnapshot: () => initialVoiceSnapshot,
    inputLevel: {
      get current() {
        return disposal ? 0 : (levels?.inputLevel.current ?? 0);
      },
    },
    getCallOutputLevel: (id) => (disposal ? 0 : (levels?.getCallOutputLevel(id) ?? 0)),
    // A second start, or one after disposal, does nothing. The first use of the runtime builds the
    // services, so a failure to build them arrives here as a startup failure.
    start: () => {
      if (isStarted || disposal) return;
      isStarted = true;
      void runtime.runPromiseExit(follow).then((ended) => Exit.isFailure(ended) && fail(ended.cause, "startup"));
    },
    dispose: () =>
      (disposal ??= Effect.runPromiseExit(runtime.disposeEffect).then((ended) => {
        // Reset before a shutdown failure is recorded; the other order would wipe that issue.
        snapshot = initialVoiceSnapshot;
        if (Exit.isFailure(ended)) fail(ended.cause, "shutdown");
        notify();
        // Cleared last, so the listeners still hear of the final snapshot.
        listeners.clear();
      })),
  };
}
