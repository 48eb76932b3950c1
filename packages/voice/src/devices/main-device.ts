import { Cause, Clock, Context, Effect, Fiber, Layer, Queue, Semaphore } from "effect";
import { orAbandon } from "../audio/late";
import { CallsManager } from "../calls/calls-manager";
import { DeviceError, isTokenExpired, isWithoutTelephone, type SpeakerError, type TokenError } from "../state/errors";
import type { DeviceState, VoiceSnapshot } from "../state/snapshot";
import { change, issueOf, sentenceOf, VoiceState, withoutIssue } from "../state/voice-state";
import { Devices, type OpenDevice } from "./devices";

type ReceiverError = TokenError | DeviceError | SpeakerError;

/** This is also how long incoming calls may fail to ring after the telephone service has come back. */
const LONGEST_PAUSE_MS = 8000;
/** The pause while the company has no telephone service yet. */
const SET_UP_PAUSE_MS = 60_000;
/** A service that drops the device sooner than this is asked again only after a pause. */
const LASTING_MS = 10_000;

const RECEIVER = "receiver";
const failed = (message: string, cause?: unknown) =>
  new DeviceError({ message, deviceId: RECEIVER, ...(cause !== undefined && { cause }) });

/** Keeps one device registered, so that calls can ring. */
export class MainDevice extends Context.Service<
  MainDevice,
  {
    /** Registers the device anew. Returns once the new attempt has started. */
    readonly recover: () => Effect.Effect<void>;
  }
>()("@velto/voice/devices/MainDevice") {
  /** For pages that only place calls. */
  static readonly none = Layer.succeed(MainDevice, { recover: () => Effect.void });

  static readonly layer = Layer.effect(
    MainDevice,
    Effect.gen(function* () {
      const devices = yield* Devices;
      const calls = yield* CallsManager;
      const { ref, report } = yield* VoiceState;
      const scope = yield* Effect.scope;
      const clock = yield* Clock.Clock;
      const lock = Semaphore.makeUnsafe(1);
      let current: Fiber.Fiber<unknown, unknown> | undefined;

      const isFine = (snapshot: VoiceSnapshot) => ({
        latestIssue: withoutIssue(snapshot, snapshot.receiverIssue),
        receiverIssue: null,
      });

      /** The trouble stays on the screen until calls can ring again, however often that is tried. */
      const showState = (state: DeviceState) =>
        change(ref, (snapshot) => {
          const device = snapshot.devices[RECEIVER];
          return {
            ...(state === "registered" && isFine(snapshot)),
            receiver: state === "registered" ? "ready" : snapshot.receiverIssue ? "error" : "starting",
            devices: device ? { ...snapshot.devices, [RECEIVER]: { ...device, state } } : snapshot.devices,
          };
        });

      /** A notice that the member has dismissed doesn't come back with each new try. */
      const showTrouble = (failure: Cause.Cause<ReceiverError>) =>
        change(ref, (snapshot) => {
          const { latestIssue, receiverIssue: known } = snapshot;
          const found = issueOf(failure);
          const receiverIssue = known && sentenceOf(known) === sentenceOf(found) ? known : found;
          const isPutAway = known !== null && latestIssue !== known;
          return { receiver: "error", receiverIssue, latestIssue: isPutAway ? latestIssue : receiverIssue };
        });

      const observe = Effect.fnUntraced(function* ({ events }: OpenDevice, onRegistered: () => void) {
        while (true) {
          const event = yield* Queue.take(events);
          if (event.type === "error") return yield* event.error;
          if (event.type === "incoming") {
            yield* Effect.catchCause(calls.receive(event.call, event.receiver), report);
          } else if (event.state === "unregistered") return yield* failed("The receiving device disconnected.");
          else if (event.state === "destroyed") return yield* failed("The receiving device was closed.");
          else {
            if (event.state === "registered") onRegistered();
            yield* showState(event.state);
          }
        }
      });

      const attempt = Effect.fnUntraced(function* (forceRefresh: boolean, onRegistered: () => void) {
        yield* showState("unregistered");
        const opened = yield* devices.open({ id: RECEIVER, forceRefresh });
        return yield* Effect.raceFirst(register(opened), observe(opened, onRegistered));
      }, Effect.scoped);

      /** Tries again without end: usually no member is there to ask for another try. */
      const run = Effect.gen(function* () {
        let failures = 0;
        let forceRefresh = false;
        while (true) {
          let registeredAt = Infinity;
          const registered = () => (registeredAt = clock.currentTimeMillisUnsafe());
          const failure: Cause.Cause<ReceiverError> = yield* Effect.flip(
            Effect.sandbox(attempt(forceRefresh, registered)),
          );
          const error = Cause.squash(failure);
          forceRefresh = error instanceof DeviceError && isTokenExpired(error.cause);
          if (clock.currentTimeMillisUnsafe() - registeredAt > LASTING_MS) failures = 0;
          // Most interruptions end with the next try, so the first failure isn't shown.
          if (failures > 0) {
            yield* showTrouble(failure);
            const isNotSetUp = isWithoutTelephone(issueOf(failure));
            yield* Effect.sleep(isNotSetUp ? SET_UP_PAUSE_MS : Math.min(1000 * failures, LONGEST_PAUSE_MS));
          }
          failures += 1;
        }
      }).pipe(Effect.ensuring(change(ref, (snapshot) => ({ ...isFine(snapshot), receiver: "offline" }))));

      const recover = Effect.fn("MainDevice.recover")(
        function* () {
          if (current) yield* Fiber.interrupt(current);
          current = yield* Effect.forkIn(run, scope);
        },
        (work) => lock.withPermit(work),
      );
      yield* recover();
      return { recover };
    }),
  );
}

const register = ({ device }: OpenDevice): Effect.Effect<never, DeviceError> =>
  orAbandon(
    () => device.register(),
    () => device.destroy(),
  ).pipe(
    Effect.mapError((cause) => failed("Unable to receive calls.", cause)),
    Effect.timeoutOrElse({
      duration: "30 seconds",
      orElse: () => Effect.fail(failed("Voice registration took too long.")),
    }),
    Effect.andThen(Effect.never),
  );
