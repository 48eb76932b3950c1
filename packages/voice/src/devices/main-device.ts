import { Cause, Context, Effect, Exit, Fiber, Layer, Queue, Semaphore } from "effect";
import { orAbandon } from "../audio/late";
import { CallsManager } from "../calls/calls-manager";
import { DeviceError, isTokenExpired, type SpeakerError, type TokenError } from "../state/errors";
import type { DeviceState } from "../state/snapshot";
import { change, VoiceState, withoutIssue } from "../state/voice-state";
import { Devices, type OpenDevice } from "./devices";

type ReceiverError = TokenError | DeviceError | SpeakerError;

const RECEIVER = "receiver";
const failed = (message: string, cause?: unknown) =>
  new DeviceError({ message, deviceId: RECEIVER, ...(cause !== undefined && { cause }) });

/** Keeps one device registered, so that calls can ring. */
export class MainDevice extends Context.Service<
  MainDevice,
  {
    /** Begins anew. Returns once the new attempt has started. */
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
      const lock = Semaphore.makeUnsafe(1);
      let current: Fiber.Fiber<unknown, unknown> | undefined;

      const showState = (receiver: "starting" | "ready", state: DeviceState) =>
        change(ref, ({ devices: open }) => {
          const device = open[RECEIVER];
          return {
            receiver,
            devices: device ? { ...open, [RECEIVER]: { ...device, state } } : open,
          };
        });

      const observe = Effect.fnUntraced(function* ({ events }: OpenDevice, onRegistered: () => void) {
        while (true) {
          const event = yield* Queue.take(events);
          if (event.type === "error") return yield* event.error;
          if (event.type === "incoming") {
            yield* Effect.catchCause(calls.receive(event.call, event.receiver), report);
          } else if (event.state === "registered") {
            onRegistered();
            yield* showState("ready", event.state);
          } else if (event.state === "registering") yield* showState("starting", event.state);
          else if (event.state === "unregistered") return yield* failed("The receiving device disconnected.");
          else return yield* failed("The receiving device was closed.");
        }
      });

      const receive = Effect.gen(function* () {
        let forceRefresh = false;
        const attempt = Effect.gen(function* () {
          yield* change(ref, (snapshot) => ({
            latestIssue: withoutIssue(snapshot, snapshot.receiverIssue),
            receiver: "starting",
            receiverIssue: null,
          }));
          const opened = yield* devices.open({ id: RECEIVER, forceRefresh });
          const registered = () => {
            forceRefresh = false;
          };
          yield* Effect.raceFirst(register(opened), observe(opened, registered));
        });
        while (true) {
          const ended: Exit.Exit<void, ReceiverError> = yield* Effect.exit(Effect.scoped(attempt));
          if (Exit.isSuccess(ended)) return;
          const error = Cause.squash(ended.cause);
          // One fresh token for each registration: a second refusal is about something else.
          if (forceRefresh || !(error instanceof DeviceError) || !isTokenExpired(error.cause)) return yield* ended;
          forceRefresh = true;
        }
      });

      const run = Effect.onExit(receive, (ended) =>
        Exit.isSuccess(ended)
          ? Effect.void
          : Effect.flatMap(report(ended.cause), (issue) =>
              change(
                ref,
                issue ? { receiver: "error", receiverIssue: issue } : { receiver: "offline", receiverIssue: null },
              ),
            ),
      );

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
