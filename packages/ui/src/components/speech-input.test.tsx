import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { SpeechResults } from "../lib/audio/speech-recognition";
import { SpeechInput } from "./speech-input";

/** A recorder in the test's hands. Like the real one it ends with "stop", also after an error. */
class FakeRecorder {
  static latest: FakeRecorder;
  state = "inactive";
  mimeType = "audio/wav";
  ondataavailable?: (event: { data: Blob }) => void;
  onstop?: (() => void) | null;
  onerror?: () => void;
  constructor() {
    FakeRecorder.latest = this;
  }
  start() {
    this.state = "recording";
  }
  stop(sound = "sound") {
    this.state = "inactive";
    this.ondataavailable?.({ data: new Blob([sound], { type: "audio/wav" }) });
    this.onstop?.();
  }
  fail() {
    this.onerror?.();
    this.stop();
  }
}

class FakeRecognizer {
  static latest: FakeRecognizer | undefined;
  onstart?: () => void;
  onend?: () => void;
  onresult?: (event: SpeechResults) => void;
  constructor() {
    FakeRecognizer.latest = this;
  }
  start() {
    this.onstart?.();
  }
  stop() {
    this.onend?.();
  }
}

const stopTrack = vi.fn<() => void>();
const getUserMedia = vi.spyOn(navigator.mediaDevices, "getUserMedia");
const onBlobCreated = vi.fn<(recording: Blob) => void>();
const onRecordingError = vi.fn<(message: string) => void>();
const onTranscriptionChange = vi.fn<(text: string) => void>();

beforeEach(() => {
  vi.stubGlobal("MediaRecorder", FakeRecorder);
  vi.stubGlobal("SpeechRecognition", FakeRecognizer);
  getUserMedia.mockResolvedValue({ getTracks: () => [{ stop: stopTrack }] } as unknown as MediaStream);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  FakeRecognizer.latest = undefined;
});

const begin = async () => {
  const screen = await render(<SpeechInput {...{ onBlobCreated, onRecordingError }} />);
  await page.getByRole("button", { name: "Start Recording" }).click();
  await expect.element(page.getByRole("button", { name: "Stop Recording" })).toBeVisible();
  return screen;
};
const isIdle = () => expect.element(page.getByRole("button", { name: "Start Recording" })).toBeEnabled();

it("hands the recording over and lets the microphone go, without any recogniser", async () => {
  await begin();
  await page.getByRole("button", { name: "Stop Recording" }).click();
  await isIdle();
  expect(await onBlobCreated.mock.lastCall?.[0].text()).toBe("sound");
  expect(stopTrack).toHaveBeenCalledOnce();
  expect(FakeRecognizer.latest).toBeUndefined();
});

it.each([
  ["breaks", () => FakeRecorder.latest.fail(), "Recording stopped unexpectedly. Please try again.", 0],
  ["heard nothing", () => FakeRecorder.latest.stop(""), "No audio was captured. Please try again.", 0],
  ["was unplugged", () => FakeRecorder.latest.stop(), undefined, 1],
])("is ready again when the recorder %s", async (_, happen, message, recordings) => {
  await begin();
  happen();
  await isIdle();
  expect(onRecordingError.mock.lastCall?.[0]).toBe(message);
  expect(onBlobCreated).toHaveBeenCalledTimes(recordings);
  expect(stopTrack).toHaveBeenCalledOnce();
});

it("lets the microphone go, with what was said, when the button disappears while it records", async () => {
  const { unmount } = await begin();
  await unmount();
  await expect.poll(() => stopTrack.mock.calls).toHaveLength(1);
  expect(onBlobCreated).not.toHaveBeenCalled();
});

it("says when the microphone is refused", async () => {
  getUserMedia.mockRejectedValue(new DOMException("No", "NotAllowedError"));
  await render(<SpeechInput {...{ onBlobCreated, onRecordingError }} />);
  await page.getByRole("button", { name: "Start Recording" }).click();
  const message = "Couldn't access your microphone. Allow microphone access and try again.";
  await expect.poll(() => onRecordingError.mock.lastCall?.[0]).toBe(message);
  await isIdle();
});

it("lets the microphone go when the button disappears while the member is still being asked", async () => {
  let allow = (_stream: MediaStream) => {};
  getUserMedia.mockReturnValue(new Promise((resolve) => (allow = resolve)));
  const { unmount } = await render(<SpeechInput {...{ onBlobCreated, onRecordingError }} />);
  await page.getByRole("button", { name: "Start Recording" }).click();
  await unmount();
  allow({ getTracks: () => [{ stop: stopTrack }] } as unknown as MediaStream);
  await expect.poll(() => stopTrack.mock.calls).toHaveLength(1);
  expect(onRecordingError).not.toHaveBeenCalled();
});

it("writes down what is certain, and not again what it wrote before", async () => {
  await render(<SpeechInput onTranscriptionChange={onTranscriptionChange} />);
  await page.getByRole("button", { name: "Start Recording" }).click();
  await expect.element(page.getByRole("button", { name: "Stop Recording" })).toBeVisible();
  const heard = (transcript: string, isFinal: boolean) => Object.assign([{ transcript }], { isFinal });
  FakeRecognizer.latest?.onresult?.({ resultIndex: 0, results: [heard("Good", false)] });
  FakeRecognizer.latest?.onresult?.({
    resultIndex: 1,
    results: [heard("Good", true), heard(" morning", true), heard(", Dana", true), heard(" how", false)],
  });
  expect(onTranscriptionChange.mock.calls).toEqual([[" morning, Dana"]]);
});
