/*
 * Opens telephone devices and keeps their tokens fresh for as long as the caller's scope lasts.
 * Opening gets a token, waits for the microphone, creates the device, attaches the speakers and
 * lists the device in the snapshot. Callbacks of the device are turned into events on a queue that
 * the caller reads. A background loop takes refresh requests from a second queue, so the callbacks
 * themselves never wait for a token.
 */
import { Clock, Context, Effect, Layer, Queue, Schedule, type Scope } from "effect";
import { Microphone } from "../audio/microphone";
import { Speakers } from "../audio/speakers";
import { TokenManager } from "../auth/token-manager";
import { codeOf, DeviceError, isTokenExpired, type SpeakerError, type TokenError } from "../state/errors";
import type { DeviceState, SnapshotDevice } from "../state/snapshot";
import { change, VoiceState, type SnapshotRef } from "../state/voice-state";
import { type DeviceSettings, listenTo, type PhoneCall, type PhoneDevice } from "./surface";
import { VoiceSdk } from "./voice-sdk";

/** With these another device can join a call that rings on the receiver. */
export interface ReceiverCredentials {
  readonly token?: string | undefined;
  readonly edge?: string | undefined;
  readonly connectToken?: string | undefined;
}

export type DeviceEvent =
  | { readonly type: "state"; readonly state: DeviceState }
  | { readonly type: "incoming"; readonly call: PhoneCall; readonly receiver: ReceiverCredentials }
  | { readonly type: "error"; readonly error: DeviceError };

export interface OpenOptions {
  readonly id: string;
  readonly forceRefresh?: boolean | undefined;
  readonly receiver?: ReceiverCredentials | undefined;
  readonly voiceCallId?: string | undefined;
}

/**
 * Closing the scope in which it was opened destroys the device and shuts down the queue.
 */
export interface OpenDevice {
  readonly device: PhoneDevice;
  readonly events: Queue.Dequeue<DeviceEvent>;
}

const SETTINGS: DeviceSettings = {
  allowIncomingWhileBusy: true,
  appName: "VeltoVoice",
  codecPreferences: ["opus", "pcmu"],
  enableImprovedSignalingErrorPrecision: true,
  tokenRefreshMs: 60_000,
};

/** Without a network the provider's package repeats its error twice a second. */
const REPEAT_MS = 10_000;

export class Devices extends Context.Service<
  Devices,
  {
    /** Opens a device with the chosen microphone, speaker and a fresh token; it lasts as long as the scope. */
    readonly open: (
      options: OpenOptions,
    ) => Effect.Effect<OpenDevice, TokenError | DeviceError | SpeakerError, Scope.Scope>;
  }
>()("@velto/voice/devices/Devices") {
  static readonly layer = Layer.effect(
    Devices,
    Effect.gen(function* () {
      const tokens = yield* TokenManager;
      const microphone = yield* Microphone;
      const speakers = yield* Speakers;
      const sdk = yield* VoiceSdk;
      const { ref, report } = yield* VoiceState;
      const clock = yield* Clock.Clock;

      return {
        open: Effect.fn("Devices.open")(function* ({ id, forceRefresh, receiver, voiceCallId }) {
          // A receiver's token is used as it is; the token manager is asked only when there is
          // none.
          const token = receiver?.token ?? (yield* tokens.getToken({ forceRefresh })).token;
          // Both queues are acquired before the device, so they are shut down after it and can
          // still take what it emits while it is destroyed.
          const events = yield* Effect.acquireRelease(Queue.unbounded<DeviceEvent>(), Queue.shutdown);
          // Holds one waiting request and drops further ones, so two warnings in a row lead to one
          // refresh.
          const refreshes = yield* Effect.acquireRelease(Queue.dropping<void>(1), Queue.shutdown);
          yield* microphone.initialized;
          const settings = { ...SETTINGS, ...(receiver?.edge && { edge: receiver.edge }) };
          // An exception from destroy is swallowed, so the rest of the scope is still released.
          const device = yield* Effect.acquireRelease(sdk.create(id, token, settings), (opened) =>
            Effect.ignoreCause(Effect.sync(() => opened.destroy())),
          );
          yield* speakers.attach(device);
          // Without a voiceCallId the device is listed as the receiver, otherwise as a device of
          // that call.
          yield* listDevice(ref, {
            id,
            kind: voiceCallId === undefined ? "receiver" : "call",
            state: "unregistered",
            voiceCallId,
          });

          // isForced asks the next refresh for a new token. absorbed records that one expiry was
          // already handled quietly since the last warning.
          let isForced = false;
          let absorbed = false;
          const requestRefresh = () => Queue.offerUnsafe(refreshes, undefined);
          const isRepeated = makeRepeatFilter(() => clock.currentTimeMillisUnsafe());
          const state = (next: DeviceState) => () => Queue.offerUnsafe(events, { type: "state", state: next });
          listenTo(device, {
            registering: state("registering"),
            registered: state("registered"),
            unregistered: state("unregistered"),
            destroyed: state("destroyed"),
            incoming: (call) =>
              Queue.offerUnsafe(events, {
                type: "incoming",
                call,
                receiver: { edge: device.edge ?? undefined, token: device.token ?? undefined },
              }),
            // The first expiry on a call's device leads to a forced refresh instead of an error
            // event. A second one before the next warning is passed on as an error, and so is any
            // expiry on the receiver.
            error: (cause) => {
              if (voiceCallId !== undefined && isTokenExpired(cause) && !absorbed) {
                absorbed = true;
                isForced = true;
                requestRefresh();
              } else if (!isRepeated(cause)) {
                const error = new DeviceError({ message: "The voice device reported an error.", deviceId: id, cause });
                Queue.offerUnsafe(events, { type: "error", error });
              }
            },
            tokenWillExpire: () => {
              // A new warning starts a new round, in which one expiry may be absorbed again.
              absorbed = false;
              requestRefresh();
            },
          });

          const refresh = Effect.gen(function* () {
            yield* Queue.take(refreshes);
            // Read and reset before the request, so an expiry that arrives while the token is
            // being fetched can force the refresh after it.
            const force = isForced;
            isForced = false;
            // Up to three tries in all, with pauses of 500 ms and then 1 second.
            const fresh = yield* Effect.retry(tokens.getToken({ forceRefresh: force }), {
              schedule: Schedule.exponential("500 millis"),
              times: 2,
            });
            yield* Effect.try({
              try: () => device.updateToken(fresh.token),
              catch: (cause) =>
                new DeviceError({ message: "Unable to refresh voice authorization.", deviceId: id, cause }),
            });
          });
          // Failures are caught inside the loop: one is reported and the next request is still
          // served. The scope ends the loop.
          yield* refresh.pipe(Effect.catchCause(report), Effect.forever, Effect.forkScoped);
          return { device, events };
        }),
      };
    }),
  );
}

/**
 * The entry is removed when the scope closes. Both steps touch only the devices map and keep the
 * other devices in it.
 */
const listDevice = (ref: SnapshotRef, entry: SnapshotDevice) =>
  Effect.acquireRelease(
    change(ref, ({ devices }) => ({ devices: { ...devices, [entry.id]: entry } })),
    () => change(ref, ({ devices: { [entry.id]: _closed, ...devices } }) => ({ devices })),
  );

/** Tells whether the same error code came a moment ago. */
function makeRepeatFilter(now: () => number): (cause: unknown) => boolean {
  const last = new Map<number, number>();
  return (cause) => {
    const code = codeOf(cause);
    // An error without a code can't be compared, so it counts as new.
    if (code === undefined) return false;
    // A code not seen before is measured from -Infinity, so it isn't a repeat. Exactly 10 seconds
    // after the last one, an error counts as new again.
    const isRepeat = now() - (last.get(code) ?? -Infinity) < REPEAT_MS;
    // The time is also updated for repeats, so the 10 seconds run from the latest error, not from
    // the reported one. An error that comes every half second is thus reported once: after 12
    // seconds the last one is still just 0.5 seconds old.
    last.set(code, now());
    return isRepeat;
  };
}
