/*
 * Takes a call through ringing, connecting, talking and release inside one scope. A connecting
 * effect, an observer of call events and the entry's stop signal race, and the first to finish
 * ends the call and interrupts the other two. They share the mutable entry, which holds the
 * answer, the mute and hold flags and the connected call, and one event queue that both the
 * ringing call and the connected call write to. An inbound call waits for its answer and then
 * connects on a second device. A missing microphone sends such a call back to ringing instead of
 * ending it, as long as the caller still waits.
 */
import { RuleError } from "@velto/utils/rule-error";
import { Cause, Deferred, Effect, Option, Queue, Schema, type Scope } from "effect";
import type { BrowserAudio } from "../audio/browser-audio";
import { orAbandon } from "../audio/late";
import type { Microphone } from "../audio/microphone";
import type { Devices, OpenDevice, ReceiverCredentials } from "../devices/devices";
import type { ConnectOptions, PhoneDevice } from "../devices/surface";
import { VoiceCallId } from "../state/call-schemas";
import { CallError, type VoiceError, VoiceInputError } from "../state/errors";
import type { SnapshotCall } from "../state/snapshot";
import type { VoiceState } from "../state/voice-state";
import { callAudio } from "./call-audio";
import type { CallEntry } from "./call-entry";
import { type CallEvent, listen } from "./listen";
import { updateCall } from "./update-call";

export interface CallServices {
  readonly audio: BrowserAudio["Service"];
  readonly devices: Devices["Service"];
  readonly microphone: Microphone["Service"];
  readonly state: VoiceState["Service"];
  /**
   * Null leaves no call active.
   */
  readonly setActive: (id: string | null) => Effect.Effect<void, CallError>;
}

/** Runs one call from its start to its end, whichever side ends it, and releases all that it used. */
export const runCall = (
  services: CallServices,
  entry: CallEntry,
  record: SnapshotCall,
): Effect.Effect<void, VoiceError> =>
  Effect.gen(function* () {
    // The queue and the ringing listeners belong to the outer scope, so they outlive a connection
    // attempt that is released and tried again.
    const events = yield* Effect.acquireRelease(Queue.unbounded<CallEvent>(), Queue.shutdown);
    const leaveReceiver = yield* watchRinging(entry, events);
    // Each attempt has a scope of its own. When it fails for want of a microphone, its device is
    // released before ringOn runs, and the next attempt opens a new one.
    const connected: Effect.Effect<void, VoiceError> = Effect.scoped(
      connect(services, entry, record, events, leaveReceiver),
    ).pipe(
      Effect.catchTag("MicrophoneError", (error) => Effect.andThen(ringOn(services, entry, error), () => connected)),
    );
    // The first to settle decides the outcome, whether it succeeds or fails. A return from connect
    // therefore ends the call just as an end event or the stop signal does.
    yield* Effect.raceAllFirst([connected, observe(services, entry, events), Deferred.await(entry.stop)]);
  }).pipe(Effect.scoped);

/** A member who answers without a microphone can plug one in and answer again, because the caller still waits. */
const ringOn = Effect.fnUntraced(function* ({ state, setActive }: CallServices, entry: CallEntry, error: VoiceError) {
  const { id, source } = entry;
  // Failing again with the same error ends the call: a placed or started call has no ringing to go
  // back to, and neither has an inbound call that is no longer pending.
  if (source.type !== "inbound" || source.call.status() !== "pending") return yield* error;
  yield* state.report(Cause.fail(error));
  // The old answer is already completed, so without a new one the next attempt would pass its wait
  // at once and connect unasked.
  entry.answer = Deferred.makeUnsafe();
  entry.answering = false;
  entry.held = false;
  yield* updateCall(state.ref, id, { status: "ringing", held: false, deviceId: "receiver" });
  yield* setActive(null);
});

/**
 * Follows the ringing call. Returns a function that stops following it, for when it is answered on a device of its own.
 */
const watchRinging = Effect.fnUntraced(function* ({ source }: CallEntry, events: Queue.Enqueue<CallEvent>) {
  if (source.type !== "inbound") return () => undefined;
  const { call } = source;
  const off = yield* listen(call, events);
  // A call still pending when the scope closes is ignored here. Anything thrown is swallowed, so
  // it can't replace the outcome of the call.
  yield* Effect.addFinalizer(() =>
    Effect.ignoreCause(
      Effect.sync(() => {
        if (call.status() === "pending") call.ignore();
      }),
    ),
  );
  // Listening stops first, so whatever the ringing call emits on being ignored doesn't reach the
  // queue and pass for the end of the call.
  return () => {
    off();
    call.ignore();
  };
});

const connect = Effect.fnUntraced(function* (
  { audio, devices, microphone, state, setActive }: CallServices,
  entry: CallEntry,
  record: SnapshotCall,
  events: Queue.Enqueue<CallEvent>,
  leaveReceiver: () => void,
) {
  const { id, source } = entry;
  const fail = (message: string) => (cause: unknown) => new CallError({ message, voiceCallId: id, cause });
  // Outgoing calls become active before anything is awaited; an inbound call isn't made active
  // here.
  if (source.type === "placed" || source.type === "started") yield* setActive(id);
  if (source.type === "inbound") {
    // Returning wins the race in runCall and so ends a call whose caller gave up before this
    // attempt began.
    if (source.call.status() !== "pending") return;
    yield* Deferred.await(entry.answer);
  }
  let { voiceCallId } = record;
  if (source.type === "started") {
    // The stop function returned by the cue is run when the attempt's scope closes, also after a
    // failure or an interruption.
    yield* Effect.acquireRelease(Effect.sync(audio.playCallCue), (stop) => Effect.sync(stop));
    const created = yield* Effect.tryPromise({
      try: source.create,
      // For example, a member without a number reads that here.
      catch: (cause) => fail(cause instanceof RuleError ? cause.message : "Unable to create the call.")(cause),
    });
    // A value that doesn't decode becomes undefined and is turned into an input error below,
    // before any device is opened.
    voiceCallId = Option.getOrUndefined(Schema.decodeUnknownOption(VoiceCallId)(created));
    if (voiceCallId === undefined) {
      return yield* new VoiceInputError({ message: "The call was created without a valid voiceCallId." });
    }
    yield* updateCall(state.ref, id, { status: "connecting", voiceCallId });
  }
  if (voiceCallId === undefined) {
    return yield* new VoiceInputError({ message: "A persisted voiceCallId is required to connect." });
  }

  // For example, the id "x" gives the device "call:x".
  const deviceId = `call:${id}`;
  const receiver = credentialsOf(entry);
  const opened = yield* devices.open({ id: deviceId, voiceCallId, receiver });
  yield* updateCall(state.ref, id, { deviceId, status: "connecting" });
  // Forked after the device is opened, so the scope interrupts it before destroying the device.
  // Otherwise the destroyed event of a released attempt could complete entry.stop and end a call
  // that should ring again.
  yield* Effect.forkScoped(followDevice(state, entry, opened));
  if (receiver && !receiver.connectToken) {
    return yield* fail("The incoming call can no longer be answered.")(undefined);
  }
  yield* microphone.attach(opened.device);
  // With a connect token the device joins the existing call; without one, the number and the
  // persisted id are sent as parameters to place a new call.
  const options: ConnectOptions = receiver?.connectToken
    ? { connectToken: receiver.connectToken }
    : { params: { To: record.to ?? "", voiceCallId } };
  // Connection errors are mapped before the timeout is added, so the timeout's own message isn't
  // wrapped in a second CallError. After 30 seconds the attempt is interrupted.
  const call = yield* connectDevice(opened.device, options).pipe(
    Effect.mapError(fail("Unable to connect the call.")),
    Effect.timeoutOrElse({
      duration: "30 seconds",
      orElse: () => Effect.fail(fail("The call took too long to connect.")(undefined)),
    }),
  );

  // Set before listening, because from here on observe drops the events of any other call, such as
  // the one that rang on the receiver.
  entry.call = call;
  // The flags are passed as functions, so later changes to the entry can be read too.
  entry.audio = yield* callAudio(
    call,
    () => entry.held,
    () => entry.muted,
  );
  yield* listen(call, events);
  yield* microphone.meter(id, call);
  // The ringing call is let go after the new call is connected and listened to, so a failure
  // before this point leaves it pending and able to ring on.
  leaveReceiver();
  // The call may have closed before the listeners were added, in which case no end event would
  // come.
  if (call.status() === "closed") return;
  // The open event can also precede the listeners, so the status is read from the call itself.
  yield* updateCall(state.ref, id, {
    muted: entry.muted,
    status: call.status() === "open" ? "open" : "connecting",
  });
  // Returning would win the race and release the device in the middle of the call.
  yield* Effect.never;
});

/** Only calls that ring on another device are joined; all others connect with a token of their own. */
function credentialsOf({ source }: CallEntry): ReceiverCredentials | undefined {
  if (source.type === "isolated") return source.credentials;
  // The receiver's token and edge are combined with the connect token of the ringing call.
  return source.type === "inbound" ? { ...source.receiver, connectToken: source.call.connectToken } : undefined;
}

/** Hangs up a call that connects after the attempt was given up. */
const connectDevice = (device: PhoneDevice, options: ConnectOptions) =>
  orAbandon(
    () => device.connect(options),
    (late) => {
      late.disconnect();
      device.destroy();
    },
  );

const followDevice = (state: VoiceState["Service"], entry: CallEntry, { events }: OpenDevice) =>
  Effect.gen(function* () {
    while (true) {
      const event = yield* Queue.take(events);
      // An error of the device is reported but leaves the call running; a destroyed device
      // completes the stop signal. Other states are passed over.
      if (event.type === "error") yield* state.report(Cause.fail(event.error));
      else if (event.type === "incoming") event.call.ignore();
      else if (event.state === "destroyed") return yield* Deferred.succeed(entry.stop, undefined);
    }
  });

const observe = (
  { state }: CallServices,
  entry: CallEntry,
  events: Queue.Dequeue<CallEvent>,
): Effect.Effect<void, CallError, Scope.Scope> =>
  Effect.gen(function* () {
    while (true) {
      const event = yield* Queue.take(events);
      // Until entry.call is set, events of the ringing call count, so a caller who cancels ends
      // the call here.
      if (entry.call && event.call !== entry.call) continue;
      if (event.type === "status") yield* updateCall(state.ref, entry.id, { status: event.status });
      if (event.type !== "end" && event.type !== "error") continue;
      // Marked before returning, so the entry already counts as stopping while the scope releases
      // its resources.
      entry.stopping = true;
      if (event.type === "end") return;
      const { cause } = event;
      return yield* new CallError({ message: "The call ended unexpectedly.", voiceCallId: entry.id, cause });
    }
  });
