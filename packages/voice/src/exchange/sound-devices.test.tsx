/*
 * Checks how the microphone is replaced, using streams made by an audio context instead of real
 * hardware: first a new one is found, then none, then one returns with `devicechange`.
 */
import { expect, test, vi } from "vitest";
import { SoundDevices } from "./sound-devices";

test("whatever microphone there is takes over from one that is pulled out", async () => {
  const context = new AudioContext();
  const plugged = async () => context.createMediaStreamDestination().stream;
  const open = vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(plugged);
  const events = { onInput: vi.fn(async () => undefined), onSilent: vi.fn() };
  const sound = new SoundDevices(events);
  const state = () => sound.input?.getAudioTracks()[0]?.readyState;
  const pullOut = () => {
    const track = sound.input!.getAudioTracks()[0]!;
    track.stop();
    // `stop()` fires no `ended` event by itself, so the test dispatches the one that unplugging
    // would cause.
    track.dispatchEvent(new Event("ended"));
  };

  await sound.setInputDevice("default");
  pullOut();
  await expect.poll(state).toBe("live");
  expect(events.onInput).toHaveBeenLastCalledWith(sound.input);

  open.mockRejectedValue(new DOMException("None.", "NotFoundError"));
  pullOut();
  await expect.poll(() => events.onSilent.mock.calls.length).toBe(1);

  open.mockImplementation(plugged);
  // The ended track is still the current input, so this event alone starts another attempt.
  navigator.mediaDevices.dispatchEvent(new Event("devicechange"));
  await expect.poll(state).toBe("live");

  sound.close();
  open.mockRestore();
  await context.close();
});
