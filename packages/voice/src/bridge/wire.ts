/*
 * Translates voice state into plain data for another page and back. Encoding flattens each error
 * to its tag, message and a few optional fields; decoding picks the error class by that tag and
 * rebuilds it. Snapshots and action results pass through unchanged except for the issues in them.
 * Decoding a snapshot also looks at the previous one, so that an unchanged issue isn't replaced by
 * an equal copy.
 */
import type { VoiceActionResult } from "../client/action-result";
import {
  CallError,
  codeOf,
  DeviceError,
  MicrophoneError,
  PreflightError,
  SpeakerError,
  TokenError,
  type VoiceError,
  type VoiceIssue,
  VoiceInputError,
} from "../state/errors";
import { initialVoiceSnapshot, type VoiceSnapshot } from "../state/snapshot";
import type { Issue, WireResult, WireSnapshot } from "./protocol";

/** Leaves out an issue's cause: it can't be sent between pages, and no other page needs it. */
export function encodeIssue(issue: VoiceIssue): Issue;
export function encodeIssue(issue: VoiceIssue | null): Issue | null;
export function encodeIssue(issue: VoiceIssue | null): Issue | null {
  if (!issue) return null;
  if (issue.kind === "unexpected") {
    // The cause of an unexpected issue may hold anything, so a fixed sentence travels in its
    // place. After decoding, it is an expected issue like the others.
    return { tag: "VoiceInputError", message: "The voice runtime failed. Reconnect voice." };
  }
  const { error } = issue;
  const code = codeOf(error.cause);
  const id = "deviceId" in error ? error.deviceId : "voiceCallId" in error ? error.voiceCallId : undefined;
  // Absent fields are left out rather than sent as undefined. The fixed order of the keys matters
  // too, because `isSameIssue` compares JSON text.
  return {
    ...(code !== undefined && { code }),
    ...(id !== undefined && { id }),
    message: error.message,
    ...(error._tag === "MicrophoneError" && { reason: error.reason }),
    tag: error._tag,
  };
}

export function decodeIssue(issue: Issue): VoiceIssue;
export function decodeIssue(issue: Issue | null): VoiceIssue | null;
export function decodeIssue(issue: Issue | null): VoiceIssue | null {
  return issue && { kind: "expected", error: errorOf(issue) };
}

function errorOf({ tag, message, code, id, reason }: Issue): VoiceError {
  // The code goes back inside a cause, where `codeOf` finds it if this issue is encoded again.
  const failure = { message, ...(code !== undefined && { cause: { code } }) };
  switch (tag) {
    case "TokenError":
      return new TokenError(failure);
    case "CallError":
      return new CallError({ ...failure, voiceCallId: id ?? "" });
    case "DeviceError":
      return new DeviceError({ ...failure, deviceId: id ?? "receiver" });
    case "MicrophoneError":
      return new MicrophoneError({ ...failure, reason: reason ?? "unavailable" });
    case "SpeakerError":
      return new SpeakerError(failure);
    case "PreflightError":
      return new PreflightError(failure);
    case "VoiceInputError":
      return new VoiceInputError(failure);
    default:
      // Fails to type-check when a tag is added without a case here.
      return tag satisfies never;
  }
}

export const encodeSnapshot = (snapshot: VoiceSnapshot): WireSnapshot => ({
  ...snapshot,
  latestIssue: encodeIssue(snapshot.latestIssue),
  microphoneIssue: encodeIssue(snapshot.microphoneIssue),
  receiverIssue: encodeIssue(snapshot.receiverIssue),
});

/** Issues that came over the wire are equal when they say the same. */
export const isSameIssue = (one: Issue | null, other: Issue | null): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

/**
 * Keeps the identity of issues: one that was in the snapshot `before` stays the same object, since readers compare by
 * identity.
 */
export function decodeSnapshot(snapshot: WireSnapshot, before: VoiceSnapshot = initialVoiceSnapshot): VoiceSnapshot {
  // The old issue is compared in its wire form, since its cause never travels. If `before` holds a
  // CallError for call "c" with code 31402 and the same tag, message, id and code arrive, the old
  // object is kept, cause included; a different message gives a new object.
  const decode = (name: "latestIssue" | "microphoneIssue" | "receiverIssue") =>
    isSameIssue(snapshot[name], encodeIssue(before[name])) ? before[name] : decodeIssue(snapshot[name]);
  return {
    ...snapshot,
    latestIssue: decode("latestIssue"),
    microphoneIssue: decode("microphoneIssue"),
    receiverIssue: decode("receiverIssue"),
  };
}

export const encodeResult = (result: VoiceActionResult): WireResult =>
  result.status === "failure" ? { status: "failure", issue: encodeIssue(result.issue) } : result;

export const decodeResult = (result: WireResult): VoiceActionResult =>
  result.status === "failure" ? { status: "failure", issue: decodeIssue(result.issue) } : result;
