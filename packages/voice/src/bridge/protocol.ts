/*
 * Describes as Effect schemas what crosses between a page and a voice runtime in another page, and
 * derives the TypeScript types from them. A packet is the envelope: a response belongs to the
 * request with the same id, while an event stands alone. The envelope leaves its body unchecked;
 * commands, results and events have schemas of their own for that second step.
 */
import { Schema } from "effect";
import { VOICE_BRIDGE } from "./messages";
import { Digits, PlaceCallArgs, StartCallArgs, VoiceCallId } from "../state/call-schemas";

/**
 * Part of each envelope, so a message with another mark, or with none, fails the check before its
 * body matters.
 */
const tag = Schema.Literal(VOICE_BRIDGE);
const optionalText = Schema.optional(Schema.String);
const body = Schema.optional(Schema.Unknown);

export const Packet = Schema.Union([
  Schema.Struct({ bridge: tag, kind: Schema.Literal("request"), id: Schema.String, body }),
  Schema.Struct({
    bridge: tag,
    kind: Schema.Literal("response"),
    id: Schema.String,
    body,
    error: optionalText,
  }),
  Schema.Struct({ bridge: tag, kind: Schema.Literal("event"), body }),
]);
export type Packet = typeof Packet.Type;

/**
 * These guards take any value and return false instead of throwing, so they can be used on raw
 * message data.
 */
export const isDisconnectMessage = Schema.is(Schema.Struct({ bridge: tag, type: Schema.Literal("disconnect") }));
export const isAvailableMessage = Schema.is(Schema.Struct({ bridge: tag, type: Schema.Literal("available") }));
/** The relay reports that the audio page is gone. */
export const isDisconnectedEvent = Schema.is(Schema.Struct({ type: Schema.Literal("disconnected") }));

/**
 * The literal type tells the commands apart in the union. For example, command("accept", { id })
 * describes { type: "accept", id: "a1" } and refuses an empty id.
 */
const command = <Type extends string, const Fields extends Schema.Struct.Fields>(type: Type, fields: Fields) =>
  Schema.Struct({ type: Schema.Literal(type), ...fields });
const id = Schema.NonEmptyString;

/**
 * A call started with startCall is finished by a second command: connectCall once its record
 * exists, or failCall with a sentence if that didn't work. Only setActiveCall takes null for its
 * id, so that no call need be active.
 */
export const VoiceCommand = Schema.Union([
  command("attach", { sessionKey: Schema.NonEmptyString }),
  command("detach", {}),
  command("startCall", { args: StartCallArgs }),
  command("connectCall", { id, voiceCallId: VoiceCallId }),
  command("failCall", { id, message: Schema.String }),
  command("placeCall", { args: PlaceCallArgs }),
  command("accept", { id }),
  command("reject", { id }),
  command("hangup", { id }),
  command("setActiveCall", { id: Schema.NullOr(id) }),
  command("setMuted", { id, muted: Schema.Boolean }),
  command("sendDigits", { id, digits: Digits }),
  command("selectInputDevice", { deviceId: Schema.NonEmptyString }),
  command("selectOutputDevice", { deviceId: Schema.NonEmptyString }),
  command("recoverReceiver", {}),
  command("recoverMicrophone", {}),
  command("refreshInputDevices", {}),
  command("runPreflight", {}),
  command("cancelPreflight", {}),
  command("clearIssue", {}),
]);
export type VoiceCommand = typeof VoiceCommand.Type;

/**
 * An error reduced to plain fields that can be posted. Only message and tag are required, and tag
 * keeps the kind of error.
 */
export const Issue = Schema.Struct({
  /** The telephone service's error code. */
  code: Schema.optional(Schema.Finite),
  /** The device or call that the issue is about. */
  id: optionalText,
  message: Schema.String,
  reason: Schema.optional(
    Schema.Literals(["permission-denied", "not-found", "unavailable", "unsupported", "disconnected"]),
  ),
  tag: Schema.Literals([
    "TokenError",
    "CallError",
    "VoiceInputError",
    "DeviceError",
    "MicrophoneError",
    "SpeakerError",
    "PreflightError",
  ]),
});
export type Issue = typeof Issue.Type;

export const WireResult = Schema.Union([
  Schema.Struct({ status: Schema.Literal("success") }),
  Schema.Struct({ status: Schema.Literal("interrupted") }),
  Schema.Struct({ status: Schema.Literal("failure"), issue: Issue }),
]);
export type WireResult = typeof WireResult.Type;

/**
 * voiceCallId is optional because a call is shown while its record is still being created.
 */
export const WireCall = Schema.Struct({
  deviceId: Schema.String,
  direction: Schema.Literals(["inbound", "outbound"]),
  displayName: optionalText,
  from: optionalText,
  held: Schema.Boolean,
  id,
  loanKey: optionalText,
  muted: Schema.Boolean,
  status: Schema.Literals(["creating", "ringing", "connecting", "open", "reconnecting"]),
  to: optionalText,
  voiceCallId: Schema.optional(VoiceCallId),
});
export type WireCall = typeof WireCall.Type;

const Device = Schema.Struct({
  id,
  kind: Schema.Literals(["receiver", "call"]),
  state: Schema.Literals(["unregistered", "registering", "registered", "destroyed"]),
  voiceCallId: optionalText,
});
const AudioDevices = Schema.Array(Schema.Struct({ deviceId: Schema.String, label: Schema.String }));

/**
 * Carries the whole state, not a change to the last one. Each field must be present, with null
 * where there is no active call, issue or report; a snapshot that lacks one fails the check as a
 * whole.
 */
export const WireSnapshot = Schema.Struct({
  activeCallId: Schema.NullOr(Schema.String),
  calls: Schema.Record(Schema.String, WireCall),
  devices: Schema.Record(Schema.String, Device),
  inputDevices: AudioDevices,
  latestIssue: Schema.NullOr(Issue),
  microphone: Schema.Literals(["idle", "requesting", "ready", "error"]),
  microphoneIssue: Schema.NullOr(Issue),
  outputDevices: AudioDevices,
  outputSelectionSupported: Schema.Boolean,
  preflight: Schema.Literals(["idle", "running", "passed", "failed"]),
  preflightReport: Schema.NullOr(Schema.Struct({ quality: optionalText, warnings: Schema.Finite })),
  receiver: Schema.Literals(["starting", "ready", "offline", "error"]),
  receiverIssue: Schema.NullOr(Issue),
  selectedInputDeviceId: Schema.String,
  selectedOutputDeviceId: Schema.String,
});
export type WireSnapshot = typeof WireSnapshot.Type;

/**
 * Levels travel apart from snapshots, so a change in loudness needs neither the whole state nor a
 * call to the snapshot's listeners.
 */
export const VoiceEvent = Schema.Union([
  Schema.Struct({ type: Schema.Literal("snapshot"), snapshot: WireSnapshot }),
  Schema.Struct({
    type: Schema.Literal("levels"),
    input: Schema.Finite,
    outputs: Schema.Record(Schema.String, Schema.Finite),
  }),
]);
export type VoiceEvent = typeof VoiceEvent.Type;
