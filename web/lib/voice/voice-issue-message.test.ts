import { CallError, DeviceError, MicrophoneError, TokenError, type VoiceError } from "@velto/voice/state/errors";
import { Cause } from "effect";
import { expect, test } from "vitest";
import { getVoiceIssueMessage } from "./voice-issue-message";

const message = "The main process's own sentence.";
const call = (code: unknown) => new CallError({ message, voiceCallId: "c", cause: { code } });

test.each<[VoiceError, string, string]>([
  [new TokenError({ message }), "Voice Authorization Failed", message],
  [call(31402), "Microphone Unavailable", "Reconnect your microphone or close other apps using it"],
  [
    call(31208),
    "Microphone Blocked",
    "Allow Velto to use your microphone in system settings, then try the call again.",
  ],
  [call("31401"), "Call Needs Attention", message],
  [new MicrophoneError({ message, reason: "permission-denied" }), "Microphone Blocked", message],
  [
    new MicrophoneError({ message, reason: "not-found", cause: { code: 31401 } }),
    "Microphone Blocked",
    "Connect a microphone, then enable it again.",
  ],
  [new DeviceError({ message, deviceId: "receiver" }), "Voice Couldn't Connect", "Check your internet connection"],
  [new DeviceError({ message, deviceId: "call:1" }), "Call Device Failed", "Check your internet connection and"],
])("%s: %s", (error, title, description) => {
  const shown = getVoiceIssueMessage({ kind: "expected", error });
  expect(shown.title).toBe(title);
  expect(shown.description).toContain(description);
});

test("what nobody foresaw asks for a reload", () => {
  expect(getVoiceIssueMessage({ kind: "unexpected", cause: Cause.die("x") }).title).toBe("Voice Needs Attention");
});
