/*
 * Keeps the live calls and carries out what the member asks of them. A placed, started, incoming
 * or isolated call goes through `begin`, which stores an entry, shows the call in the snapshot and
 * forks a task that runs it to its end. The methods then steer that task through the entry's marks
 * and deferreds, and the task's clean-up removes the call again. Entries and snapshot share the
 * same keys, and the entry's marks come first: the snapshot's held flags and active call are
 * derived from them.
 */
import { Context, Deferred, Effect, Layer, Option, Schema, Semaphore, Stream, SubscriptionRef } from "effect";
import { BrowserAudio } from "../audio/browser-audio";
import { Microphone } from "../audio/microphone";
import { Devices, type ReceiverCredentials } from "../devices/devices";
import type { PhoneCall } from "../devices/surface";
import { CallCustomParameters, Digits, INPUT_REFUSALS, PlaceCallArgs, StartCallArgs } from "../state/call-schemas";
import { CallError, type TranscriptionError, VoiceInputError } from "../state/errors";
import type { SnapshotCall } from "../state/snapshot";
import { VoiceState } from "../state/voice-state";
import {
  CallTranscription,
  type CallTranscriptionEvent,
  type CallTranscriptionOptions,
} from "../transcription/call-transcription";
import { type CallEntry, type CallSource, isUnanswered, makeEntry } from "./call-entry";
import { runCall } from "./run-call";
import { addCall, removeCall, updateCall } from "./update-call";

type Outcome<E = CallError> = Effect.Effect<void, E>;

/** Every live call. Calls are named by their key in the snapshot. */
export class CallsManager extends Context.Service<
  CallsManager,
  {
    readonly placeCall: (input: unknown) => Outcome<VoiceInputError | CallError>;
    /** Shows the call at once, while `create` makes its record. */
    readonly startCall: (
      input: unknown,
      create: (signal: AbortSignal) => Promise<string>,
    ) => Outcome<VoiceInputError | CallError>;
    /**
     * On any failure the call is ignored, so it doesn't go on ringing here without an entry.
     */
    readonly receive: (call: PhoneCall, receiver: ReceiverCredentials) => Outcome<VoiceInputError | CallError>;
    /**
     * Takes over a call record from elsewhere under its own key, but as held and connecting
     * whatever the record says.
     */
    readonly connectIsolated: (call: SnapshotCall, credentials: ReceiverCredentials) => Outcome;
    readonly accept: (id: string) => Outcome;
    readonly reject: (id: string) => Outcome;
    /** Completes when the call is gone. */
    readonly hangup: (id: string) => Outcome<never>;
    /** Holds every call but this one; with null it holds all. */
    readonly setActive: (id: string | null) => Outcome;
    readonly setMuted: (id: string, muted: boolean) => Outcome;
    readonly sendDigits: (id: string, digits: unknown) => Outcome<VoiceInputError | CallError>;
    readonly transcribeCall: (
      voiceCallId: string,
      options?: CallTranscriptionOptions,
    ) => Stream.Stream<CallTranscriptionEvent, CallError | TranscriptionError>;
  }
>()("@velto/voice/calls/CallsManager") {
  static readonly layer = Layer.effect(
    CallsManager,
    Effect.gen(function* () {
      const audio = yield* BrowserAudio;
      const devices = yield* Devices;
      const microphone = yield* Microphone;
      const state = yield* VoiceState;
      // Optional: without this service calls work as usual, and only `transcribeCall` fails.
      const transcription = yield* Effect.serviceOption(CallTranscription);
      // Call tasks live in the layer's scope, so they outlast the effect that began them and end
      // with the manager.
      const scope = yield* Effect.scope;
      const { ref } = state;
      const entries = new Map<string, CallEntry>();
      // One permit, so a switch checks its target, sets the marks and publishes them before the
      // next switch starts.
      const switching = Semaphore.makeUnsafe(1);

      // Gives an error that can be yielded directly to fail a generator; elsewhere it is wrapped
      // in `Effect.fail`.
      const fail = (message: string, id: string, cause?: unknown) =>
        new CallError({ message, voiceCallId: id, ...(cause !== undefined && { cause }) });
      const attempt = (id: string, message: string, work: () => void) =>
        Effect.try({ try: work, catch: (cause) => fail(message, id, cause) });

      const setActive = Effect.fn("CallsManager.setActive")(
        function* (id: string | null) {
          const target = id === null ? undefined : entries.get(id);
          // A call that is ending, or that rings and hasn't been answered, can't become active.
          // `accept` therefore sets `answering` before it switches.
          if (id !== null && (!target || target.stopping || isUnanswered(target))) {
            return yield* fail("This call cannot be resumed.", id);
          }
          const holdOthers = attempt(id ?? "", "Unable to switch calls.", () => {
            // With null there is no target, so every answered or outgoing call is held. Ringing
            // calls are skipped, as they have no sound to hold yet. The others are silenced before
            // the target is let through, so two calls are never heard at once during the switch.
            for (const entry of entries.values())
              if (entry !== target && !isUnanswered(entry)) silence(entry, "held", true);
            if (target) silence(target, "held", false);
          });
          const publish = SubscriptionRef.updateSome(ref, (snapshot) => {
            // Derived from the marks, not from `id`, so it is right even if the switch failed
            // halfway. Take "one" active and "two" held: after `setActive("two")`, "one" is held
            // and "two" isn't, so both entries count as changed and "two" is the active call.
            const active = [...entries.values()].find(
              (entry) => !entry.held && !entry.stopping && !isUnanswered(entry),
            );
            const activeCallId = active?.id ?? null;
            const changed = [...entries.values()].flatMap(({ id: key, held }) => {
              const call = snapshot.calls[key];
              return call && call.held !== held ? [[key, { ...call, held }] as const] : [];
            });
            // Publishes nothing when nothing changed, which spares the snapshot's readers an
            // update.
            if (changed.length === 0 && activeCallId === snapshot.activeCallId) return Option.none();
            const calls = { ...snapshot.calls, ...Object.fromEntries(changed) };
            return Option.some({ ...snapshot, activeCallId, calls });
          });
          // Publishes after a failure too: calls that were already held before the error stay
          // held, and the snapshot has to show it.
          yield* Effect.ensuring(holdOthers, publish);
        },
        (work) => switching.withPermit(work),
      );

      const services = { audio, devices, microphone, state, setActive };

      /** Once the entry exists, its task exists too and does the clean-up. */
      const begin = (record: SnapshotCall, source: CallSource) =>
        Effect.uninterruptible(
          Effect.gen(function* () {
            const { id } = record;
            // No effect runs between this check and `entries.set`, so two requests with the same
            // id can't both pass.
            if (entries.has(id)) return yield* fail("This call is already being handled.", id);
            const entry = makeEntry(record, source);
            entries.set(id, entry);
            yield* addCall(ref, record);
            // `closed` completes last, so whoever waits for it finds the call gone from both the
            // map and the snapshot. If this didn't run, `hangup` would wait forever.
            const finish = Effect.gen(function* () {
              entries.delete(id);
              yield* removeCall(ref, id);
              yield* Deferred.succeed(entry.closed, undefined);
            });
            // Failures of the running call are reported as issues, not returned: by then the
            // caller of `begin` has long had its answer.
            yield* runCall(services, entry, record).pipe(
              Effect.catchCause(state.report),
              Effect.ensuring(finish),
              Effect.forkIn(scope),
            );
          }),
        );

      // Looks at the phone's own status as well, since the caller may have given up before the
      // entry is cleaned up.
      const ringing = (id: string) =>
        Effect.suspend(() => {
          const entry = entries.get(id);
          const { source } = entry ?? {};
          return source?.type === "inbound" &&
            !entry!.answering &&
            !entry!.stopping &&
            source.call.status() === "pending"
            ? Effect.succeed({ entry: entry!, call: source.call })
            : Effect.fail(fail("This call is no longer ringing.", id));
        });

      const connected = (id: string) =>
        Effect.suspend(() => {
          const entry = entries.get(id);
          return entry?.call?.status() === "open"
            ? Effect.succeed({ entry, call: entry.call })
            : Effect.fail(fail("The call is not connected.", id));
        });

      const hangup = Effect.fn("CallsManager.hangup")(function* (id: string) {
        const entry = entries.get(id);
        if (!entry) return;
        // Marked first, so that from this moment the call can't be made active or counted as the
        // active one. A second hangup during the clean-up completes nothing new and waits for the
        // same end.
        entry.stopping = true;
        yield* Deferred.succeed(entry.stop, undefined);
        yield* Deferred.await(entry.closed);
      });

      return {
        hangup,
        setActive,

        placeCall: Effect.fn("CallsManager.placeCall")(function* (input) {
          // Checked before `begin`, so refused input leaves no trace in the snapshot.
          const { to, voiceCallId } = yield* check(PlaceCallArgs, input, INPUT_REFUSALS.placeCall);
          yield* begin({ ...outbound(voiceCallId), voiceCallId, to, status: "connecting" }, { type: "placed" });
        }),

        startCall: Effect.fn("CallsManager.startCall")(function* (input, create) {
          const args = yield* check(StartCallArgs, input, INPUT_REFUSALS.startCall);
          // The key is the caller's id, not the record's, which doesn't exist yet. The outbound
          // defaults are spread last and win over fields of the same name in the input.
          yield* begin({ ...args, ...outbound(args.id), status: "creating" }, { type: "started", create });
        }),

        receive: Effect.fn("CallsManager.receive")(
          function* (call, receiver) {
            const { voiceCallId } = yield* check(
              CallCustomParameters,
              Object.fromEntries(call.customParameters),
              "The incoming call is missing voiceCallId.",
            );
            const known = entries.get(voiceCallId)?.source;
            // The same call announced again is already in hand. A different call with this id goes
            // on to `begin`, which refuses it.
            if (known?.type === "inbound" && known.call === call) return;
            // The connection made on answering needs both, so a call that couldn't be answered
            // later is refused now.
            if (!receiver.token || !receiver.edge) {
              return yield* fail("The receiving device is no longer connected.", voiceCallId);
            }
            yield* begin(
              {
                id: voiceCallId,
                voiceCallId,
                direction: "inbound",
                status: "ringing",
                held: false,
                muted: false,
                deviceId: "receiver",
                from: call.parameters.From,
                to: call.parameters.To,
              },
              { type: "inbound", call, receiver },
            );
          },
          (work, call) => Effect.tapError(work, () => Effect.sync(() => call.ignore())),
        ),

        connectIsolated: Effect.fn("CallsManager.connectIsolated")((call, credentials) =>
          begin({ ...call, held: true, status: "connecting" }, { type: "isolated", credentials }),
        ),

        accept: Effect.fn("CallsManager.accept")(function* (id) {
          const { entry } = yield* ringing(id);
          // Both marks are set before waiting for the switch. `answering` makes the call a valid
          // target, and `held` keeps another switch that is still under way from publishing it as
          // active.
          entry.answering = true;
          entry.held = true;
          // If the switch fails, the call goes back to ringing, and the snapshot's held flag is
          // reset because the switch may have published it as true.
          yield* Effect.onError(setActive(id), () => {
            entry.answering = false;
            entry.held = false;
            return updateCall(ref, id, { held: false });
          });
          yield* updateCall(ref, id, { status: "connecting" });
          // Completed last, so the task that waits for the answer starts with the call already
          // active and shown as connecting.
          yield* Deferred.succeed(entry.answer, undefined);
        }),

        reject: Effect.fn("CallsManager.reject")(function* (id) {
          const { call } = yield* ringing(id);
          // If this throws, the hangup is skipped and the call stays, so the member can try again.
          yield* attempt(id, "Unable to reject the call.", () => call.reject());
          yield* hangup(id);
        }),

        setMuted: Effect.fn("CallsManager.setMuted")(function* (id, muted) {
          const { entry } = yield* connected(id);
          // The snapshot follows only when the sound has really changed.
          yield* attempt(id, "Unable to change the microphone.", () => silence(entry, "muted", muted));
          yield* updateCall(ref, id, { muted });
        }),

        sendDigits: Effect.fn("CallsManager.sendDigits")(function* (id, input) {
          const digits = yield* check(Digits, input, INPUT_REFUSALS.digits);
          const { call } = yield* connected(id);
          yield* attempt(id, "Unable to send keypad tones.", () => call.sendDigits(digits));
        }),

        transcribeCall: (voiceCallId, options) =>
          Stream.unwrap(
            Effect.gen(function* () {
              if (Option.isNone(transcription)) {
                return yield* fail("Call transcription is not configured.", voiceCallId);
              }
              const { calls } = SubscriptionRef.getUnsafe(ref);
              // Callers know the record's id, but entries are stored by key. A started call with
              // key "s" and record "record" is found here as "s"; if no call matches, the id
              // itself is tried as the key.
              const live = Object.values(calls).find((each) => each.voiceCallId === voiceCallId);
              const { entry, call } = yield* connected(live?.id ?? voiceCallId);
              // The phone's call can still be open while its hangup is under way.
              if (entry.stopping) return yield* fail("The call is not connected.", entry.id);
              // Allows one transcription per call at a time. The mark is bound to the stream's
              // scope, so it is cleared however the stream ends, by completion, failure or
              // interruption.
              yield* Effect.acquireRelease(
                Effect.suspend(() => {
                  if (entry.transcribing) return fail("This call is already being transcribed.", entry.id);
                  entry.transcribing = true;
                  return Effect.void;
                }),
                () => Effect.sync(() => (entry.transcribing = false)),
              );
              return transcription.value.transcribe({
                call,
                voiceCallId,
                callEnded: Deferred.await(entry.closed),
                ...(options && { options }),
              });
            }),
          ),
      };
    }),
  );
}

/** Sets the mark and the call's sound together, or changes neither. */
function silence(entry: CallEntry, mark: "held" | "muted", value: boolean): void {
  // The mark is set first because `apply` takes the sound from it. A call that isn't connected yet
  // has no audio, so only its mark changes. The error is thrown on for `attempt` to turn into a
  // CallError.
  const previous = entry[mark];
  entry[mark] = value;
  try {
    entry.audio?.apply();
  } catch (error) {
    entry[mark] = previous;
    throw error;
  }
}

/** Every new call is held until it is made the active one. */
const outbound = (id: string) => ({
  id,
  direction: "outbound" as const,
  held: true,
  muted: false,
  deviceId: `call:${id}`,
});

/**
 * Replaces the schema's own error with a sentence that can be shown to the member.
 */
const check = <A>(schema: Schema.Codec<A, unknown>, input: unknown, message: string) =>
  Effect.mapError(Schema.decodeUnknownEffect(schema)(input), () => new VoiceInputError({ message }));
