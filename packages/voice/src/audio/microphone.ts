import { Cause, Context, Deferred, Effect, Layer, Queue, type Scope, Semaphore, SubscriptionRef } from "effect";
import type { PhoneCall, PhoneDevice } from "../devices/surface";
import { MicrophoneError, type MicrophoneReason, type SpeakerError } from "../state/errors";
import { DEFAULT_DEVICE } from "../state/snapshot";
import { change, VoiceState, withoutIssue } from "../state/voice-state";
import { BrowserAudio, stopTracks } from "./browser-audio";
import { captureError } from "./capture-error";
import { listDevices, waitForDevice } from "./device-lists";
import { makeLevels } from "./levels";
import { Speakers } from "./speakers";

interface Attachment {
  closed: boolean;
  readonly device: PhoneDevice;
}

const failed = (message: string, reason: MicrophoneReason) => (cause: unknown) =>
  new MicrophoneError({ message, reason, cause });
const unusable = failed("Unable to use the selected microphone.", "unavailable");

export class Microphone extends Context.Service<
  Microphone,
  {
    /**
     * Gives the device the chosen microphone while the scope is open. When the scope closes, the device's calls end
     * too.
     */
    readonly attach: (device: PhoneDevice) => Effect.Effect<void, MicrophoneError, Scope.Scope>;
    readonly select: (deviceId: string) => Effect.Effect<void, MicrophoneError>;
    readonly refresh: () => Effect.Effect<void, MicrophoneError | SpeakerError>;
    readonly recover: () => Effect.Effect<void, MicrophoneError | SpeakerError>;
    readonly meter: (callId: string, call: PhoneCall) => Effect.Effect<void, never, Scope.Scope>;
    /** The member's own loudness on the active call. */
    readonly level: { readonly current: number };
    readonly getCallOutputLevel: (callId: string) => number;
    /** Completes once the first attempt to open the microphone has succeeded or failed. */
    readonly initialized: Effect.Effect<void>;
  }
>()("@velto/voice/audio/Microphone") {
  static readonly layer = Layer.effect(
    Microphone,
    Effect.gen(function* () {
      const audio = yield* BrowserAudio;
      const speakers = yield* Speakers;
      const { ref, report } = yield* VoiceState;
      const selection = Semaphore.makeUnsafe(1);
      const recovery = Semaphore.makeUnsafe(1);
      const initialized = yield* Deferred.make<void>();
      const attachments = new Set<Attachment>();
      const levels = makeLevels();
      const selected = () => SubscriptionRef.getUnsafe(ref).selectedInputDeviceId;
      const choose = (selectedInputDeviceId: string) => change(ref, { selectedInputDeviceId });

      /** Opens the microphone for a moment, which makes the platform ask the member for permission. */
      const capture = (deviceId: string) =>
        audio.getUserMedia(deviceId).pipe(Effect.map(stopTracks), Effect.mapError(captureError));

      const setInput = Effect.fn("Microphone.setInput")(function* (attachment: Attachment, deviceId: string) {
        if (attachment.closed) return;
        const { device } = attachment;
        if (!device.audio) return yield* unusable(undefined);
        const { audio: deviceAudio } = device;
        yield* waitForDevice(deviceAudio, "input", deviceId).pipe(
          Effect.mapError(failed("The selected microphone is not available to voice.", "not-found")),
        );
        if (attachment.closed) return;
        yield* Effect.tryPromise({
          try: async () => {
            await deviceAudio.setInputDevice(deviceId);
            if (attachment.closed) await deviceAudio.unsetInputDevice().catch(() => device.destroy());
          },
          catch: unusable,
        });
      });
      const setInputs = (deviceId: string) =>
        Effect.forEach([...attachments], (attachment) => setInput(attachment, deviceId), { discard: true });

      const release = (attachment: Attachment) => {
        attachment.closed = true;
        attachments.delete(attachment);
        return Effect.tryPromise({
          try: async () => {
            attachment.device.disconnectAll();
            await attachment.device.audio?.unsetInputDevice();
          },
          catch: failed("Unable to release the microphone.", "unavailable"),
        }).pipe(
          Effect.timeoutOrElse({
            duration: "5 seconds",
            orElse: () => Effect.fail(failed("The microphone took too long to release.", "unavailable")(undefined)),
          }),
          Effect.catchCause(report),
        );
      };

      const select = Effect.fn("Microphone.select")(
        function* (deviceId: string) {
          const { inputDevices, selectedInputDeviceId: previous } = yield* SubscriptionRef.get(ref);
          if (deviceId !== DEFAULT_DEVICE && !inputDevices.some((each) => each.deviceId === deviceId)) {
            return yield* failed("The selected microphone is no longer available.", "not-found")(undefined);
          }
          if (deviceId === previous) return;
          yield* choose(deviceId);
          yield* Effect.onError(Effect.andThen(setInputs(deviceId), capture(deviceId)), (cause) => {
            if (Cause.hasInterruptsOnly(cause)) return Effect.void;
            const restore = Effect.forEach([...attachments], (attachment) =>
              Effect.catchCause(setInput(attachment, previous), report),
            );
            return Effect.andThen(choose(previous), restore);
          });
        },
        (work) => selection.withPermit(work),
      );

      const refresh = Effect.fn("Microphone.refresh")(function* () {
        const devices = yield* audio
          .enumerateDevices()
          .pipe(Effect.mapError(failed("Unable to list microphones.", "unavailable")));
        yield* speakers.refresh(devices);
        const inputDevices = listDevices(devices, "audioinput");
        yield* change(ref, { inputDevices });
        if (selected() === DEFAULT_DEVICE || inputDevices.some((each) => each.deviceId === selected())) return;
        yield* select(DEFAULT_DEVICE);
        const message = "Your microphone was disconnected. Using the system default microphone.";
        yield* report(Cause.fail(new MicrophoneError({ message, reason: "disconnected" })));
      });

      const recover = Effect.fn("Microphone.recover")(
        function* () {
          yield* change(ref, (snapshot) => ({
            latestIssue: withoutIssue(snapshot, snapshot.microphoneIssue),
            microphone: "requesting",
            microphoneIssue: null,
          }));
          const attempt = Effect.andThen(selection.withPermit(Effect.suspend(() => capture(selected()))), refresh());
          yield* Effect.onError(attempt, (cause) =>
            Effect.flatMap(report(cause), (issue) =>
              issue ? change(ref, { microphone: "error", microphoneIssue: issue }) : Effect.void,
            ),
          );
          yield* change(ref, { microphone: "ready" });
        },
        (work) => recovery.withPermit(work),
      );

      // Plugging in a headset fires several notices at once.
      const changes = yield* Effect.acquireRelease(Queue.dropping<void>(1), Queue.shutdown);
      yield* Effect.acquireRelease(
        Effect.sync(() => audio.onDeviceChange(() => Queue.offerUnsafe(changes, undefined))),
        (off) => Effect.sync(off),
      );
      yield* recover().pipe(
        Effect.ignoreCause,
        Effect.ensuring(Deferred.succeed(initialized, undefined)),
        Effect.forkScoped,
      );
      yield* Queue.take(changes).pipe(
        Effect.andThen(refresh()),
        Effect.catchCause(report),
        Effect.forever,
        (loop) => Effect.andThen(Deferred.await(initialized), loop),
        Effect.forkScoped,
      );

      return {
        select,
        refresh,
        recover,
        meter: levels.meter,
        initialized: Deferred.await(initialized),
        getCallOutputLevel: (callId) => levels.of(callId).output,
        level: {
          get current() {
            const { activeCallId, calls } = SubscriptionRef.getUnsafe(ref);
            if (activeCallId === null || calls[activeCallId]?.muted !== false) return 0;
            return levels.of(activeCallId).input;
          },
        },
        attach: Effect.fn("Microphone.attach")(function* (device) {
          const attachment: Attachment = { closed: false, device };
          yield* Effect.acquireRelease(
            Effect.sync(() => attachments.add(attachment)),
            () => Effect.suspend(() => release(attachment)),
          );
          yield* selection.withPermit(Effect.suspend(() => setInput(attachment, selected())));
        }),
      };
    }),
  );
}
