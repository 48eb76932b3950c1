// The telephone network's sound: 8,000 samples a second, one channel, cut into pieces of 20 ms.

export const RATE = 8000;
export const FRAME_SAMPLES = 160;
export const FRAME_MS = 20;

export type Frame = Int16Array;

export const silence = (): Frame => new Int16Array(FRAME_SAMPLES);

export const clamp = (sample: number): number => Math.max(-32_768, Math.min(32_767, sample));

/** From 0 to 1. */
export function loudness(frame: Frame): number {
  let sum = 0;
  for (const sample of frame) sum += sample * sample;
  return Math.sqrt(sum / frame.length) / 32_768;
}
