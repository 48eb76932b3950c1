/*
 * Checks that issues and snapshots survive the trip between pages: what the other page needs
 * arrives, and the causes beneath an issue don't. Issues are compared in their wire form, and a
 * snapshot goes through real JSON and the schema.
 */
import { Cause, Schema } from "effect";
import { expect, test } from "vitest";
import { CallError, DeviceError, MicrophoneError, type VoiceIssue } from "../state/errors";
import { initialVoiceSnapshot, type VoiceSnapshot } from "../state/snapshot";
import { type Issue, WireSnapshot } from "./protocol";
import { decodeIssue, decodeSnapshot, encodeIssue, encodeSnapshot } from "./wire";

const expected = (error: Extract<VoiceIssue, { kind: "expected" }>["error"]): VoiceIssue => ({
  kind: "expected",
  error,
});

// Only a numeric code gets out of a cause: 31402 is kept while the token beside it is dropped, and
// the string "31402" gives no code at all.
test.each<[VoiceIssue, Issue]>([
  [
    { kind: "unexpected", cause: Cause.die("secret") },
    { tag: "VoiceInputError", message: "The voice runtime failed. Reconnect voice." },
  ],
  [
    expected(new CallError({ message: "m", voiceCallId: "c", cause: { code: 31402, token: "secret" } })),
    { tag: "CallError", message: "m", id: "c", code: 31402 },
  ],
  [
    expected(new DeviceError({ message: "m", deviceId: "receiver", cause: { code: "31402" } })),
    { tag: "DeviceError", message: "m", id: "receiver" },
  ],
  [
    expected(new MicrophoneError({ message: "m", reason: "not-found" })),
    { tag: "MicrophoneError", message: "m", reason: "not-found" },
  ],
])("an issue travels without what lies beneath it: %#", (issue, wire) => {
  expect(encodeIssue(issue)).toEqual(wire);
  // A second trip must change nothing. The unexpected issue comes back as an expected
  // VoiceInputError, which encodes to the same tag and message.
  expect(encodeIssue(decodeIssue(wire))).toEqual(wire);
});

test("an issue that names nothing gets the nearest thing it can be about", () => {
  const error = (tag: Issue["tag"]) => (decodeIssue({ tag, message: "m" }) as { error: unknown }).error;
  expect(error("CallError")).toMatchObject({ voiceCallId: "" });
  expect(error("DeviceError")).toMatchObject({ deviceId: "receiver" });
  expect(error("MicrophoneError")).toMatchObject({ reason: "unavailable" });
});

test("a snapshot arrives as it was, through JSON", () => {
  const snapshot: VoiceSnapshot = {
    ...initialVoiceSnapshot,
    calls: {
      c: { id: "c", direction: "inbound", status: "ringing", held: false, muted: false, deviceId: "receiver" },
    },
    preflightReport: { warnings: 2 },
  };
  // Turning it into text and back shows that nothing in the encoded snapshot depends on class
  // instances or on values that JSON drops.
  const travelled: unknown = JSON.parse(JSON.stringify(encodeSnapshot(snapshot)));
  expect(decodeSnapshot(Schema.decodeUnknownSync(WireSnapshot)(travelled))).toEqual(snapshot);
});
