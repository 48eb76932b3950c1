import { Cause, Context, Effect, Layer, type Scope, Semaphore, SubscriptionRef } from "effect";
import type { PhoneDevice } from "../devices/surface";
import { SpeakerError } from "../state/errors";
import { DEFAULT_DEVICE } from "../state/snapshot";
import { change, VoiceState } from "../state/voice-state";
import { listDevices, waitForDevice } from "./device-lists";

const failed = (message: string) => (cause: unknown) => new SpeakerError({ message, cause });

export class Speakers extends Context.Service<
  Speakers,
  {
    /** The device plays through the chosen speaker while the scope is open. */
    readonly attach: (device: PhoneDevice) => Effect.Effect<void, SpeakerError, Scope.Scope>;
    readonly select: (deviceId: string) => Effect.Effect<void, SpeakerError>;
    readonly refresh: (devices: readonly MediaDeviceInfo[]) => Effect.Effect<void, SpeakerError>;
  }
>()("@velto/voice/audio/Speakers") {
  static readonly layer = Layer.effect(
    Speakers,
    Effect.gen(function* () {
      const { ref, report } = yield* VoiceState;
      const lock = Semaphore.makeUnsafe(1);
      const attached = new Set<PhoneDevice>();
      const selected = () => SubscriptionRef.getUnsafe(ref).selectedOutputDeviceId;
      const choose = (selectedOutputDeviceId: string) => change(ref, { selectedOutputDeviceId });

      const apply = Effect.fnUntraced(function* (device: PhoneDevice, deviceId: string) {
        if (!attached.has(device)) return;
        const { audio } = device;
        if (!audio?.isOutputSelectionSupported) {
          if (deviceId === DEFAULT_DEVICE) return;
          return yield* new SpeakerError({ message: "Choose your speaker in your system sound settings." });
        }
        yield* waitForDevice(audio, "output", deviceId).pipe(
          Effect.mapError(failed("The selected speaker is no longer available.")),
        );
        if (!attached.has(device)) return;
        yield* Effect.tryPromise({
          try: async () => {
            await audio.speakerDevices.set([deviceId]);
            await audio.ringtoneDevices.set([deviceId]);
          },
          catch: failed("Unable to use the selected speaker. Check that it is connected, then try again."),
        });
      });
      const applyToAll = (deviceId: string) =>
        Effect.forEach([...attached], (device) => apply(device, deviceId), { discard: true });

      const select = Effect.fn("Speakers.select")(
        function* (deviceId: string) {
          const {
            outputDevices,
            outputSelectionSupported,
            selectedOutputDeviceId: previous,
          } = yield* SubscriptionRef.get(ref);
          const isListed = outputDevices.some((each) => each.deviceId === deviceId);
          if (deviceId !== DEFAULT_DEVICE && !(outputSelectionSupported && isListed)) {
            return yield* new SpeakerError({
              message: "This speaker is unavailable. Choose another output or use your system sound settings.",
            });
          }
          if (deviceId === previous) return;
          yield* choose(deviceId);
          yield* Effect.onError(applyToAll(deviceId), (cause) => {
            if (Cause.hasInterruptsOnly(cause)) return Effect.void;
            const restore = Effect.forEach([...attached], (device) =>
              Effect.catchCause(apply(device, previous), report),
            );
            return Effect.andThen(choose(previous), restore);
          });
        },
        (work) => lock.withPermit(work),
      );

      return {
        select,
        attach: Effect.fn("Speakers.attach")(function* (device) {
          yield* Effect.acquireRelease(
            Effect.sync(() => attached.add(device)),
            () => Effect.sync(() => attached.delete(device)),
          );
          const outputSelectionSupported = device.audio?.isOutputSelectionSupported ?? false;
          yield* change(ref, { outputSelectionSupported });
          yield* lock.withPermit(
            Effect.suspend(() => (selected() === DEFAULT_DEVICE ? Effect.void : apply(device, selected()))),
          );
        }),
        refresh: Effect.fn("Speakers.refresh")(function* (devices) {
          const outputDevices = listDevices(devices, "audiooutput");
          yield* change(ref, { outputDevices });
          if (selected() === DEFAULT_DEVICE || outputDevices.some((each) => each.deviceId === selected())) return;
          yield* select(DEFAULT_DEVICE);
          yield* report(
            Cause.fail(
              new SpeakerError({ message: "Your speaker was disconnected. Using the system default output." }),
            ),
          );
        }),
      };
    }),
  );
}
