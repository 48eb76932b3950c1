import { expect, it } from "vitest";
import { type Locator, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { encodeAudioBufferAsWav } from "../lib/audio/wav";
import { Audio, splitTime } from "./audio";

it.each([
  [5, 0, 5],
  [59.6, 1, 0],
  [3725, 62, 5],
  [-3, 0, 0],
])("shows %d seconds as %i:%i", (time, minutes, seconds) => {
  expect(splitTime(time)).toEqual({ minutes, seconds });
});

async function press(slider: Locator, key: string) {
  (slider.element() as HTMLElement).focus();
  await userEvent.keyboard(key);
}

it("plays, changes speed in a circle, seeks and mutes", async () => {
  const silence = encodeAudioBufferAsWav({ sampleRate: 8000, getChannelData: () => new Float32Array(8000 * 90) });
  const src = URL.createObjectURL(new Blob([silence], { type: "audio/wav" }));
  await render(
    <>
      <Audio src={src} data-testid="sound" />
      <Audio src={src} aria-label="Another" />
    </>,
  );
  const sound = page.getByTestId("sound").element() as HTMLAudioElement;
  const player = page.getByRole("toolbar", { name: "Audio player" });
  const position = player.getByRole("slider", { name: "Playback position" });
  await expect.element(position).toHaveAttribute("max", "90");
  expect(sound.volume).toBe(1);

  const rates = [];
  for (const label of ["1x", "1.2x", "1.5x", "1.7x", "2x"]) {
    await player.getByRole("button", { name: label, exact: true }).click();
    rates.push(sound.playbackRate);
  }
  expect(rates).toEqual([1.2, 1.5, 1.7, 2, 1]);

  await press(position, "{End}");
  expect(sound.currentTime).toBe(90);
  await press(position, "{Home}");
  await press(position, "{ArrowRight}{ArrowRight}{ArrowLeft}");
  expect(sound.currentTime).toBe(5);
  await expect.element(position).toHaveAttribute("aria-valuetext", "0:05 of 1:30");
  await player.getByRole("button", { name: "Play", exact: true }).click();
  await expect.poll(() => sound.paused).toBe(false);
  await page.getByRole("toolbar", { name: "Another" }).getByRole("button", { name: "Play" }).click();
  await expect.poll(() => sound.paused).toBe(true);

  const mute = player.getByRole("button", { name: "Mute" });
  await mute.click();
  expect(sound.muted).toBe(true);
  const volume = player.getByRole("slider", { name: "Volume" });
  await press(volume, "{ArrowLeft}");
  await expect.element(mute).toHaveAttribute("aria-pressed", "false");
  await press(volume, "{Home}");
  await expect.element(mute).toHaveAttribute("aria-pressed", "true");
  await mute.click();
  expect([sound.muted, sound.volume > 0]).toEqual([false, true]);
  URL.revokeObjectURL(src);
});
