import { FRAME_SAMPLES, type Frame, RATE } from "./frame";

/** One or more pitches at once, continuous from frame to frame. */
export class Tone {
  private readonly pitches: readonly number[];
  private readonly volume: number;
  private time = 0;

  constructor(pitches: readonly number[], volume = 0.25) {
    this.pitches = pitches;
    this.volume = (volume * 32_767) / pitches.length;
  }

  next(): Frame {
    const frame = new Int16Array(FRAME_SAMPLES);
    for (let index = 0; index < FRAME_SAMPLES; index += 1) {
      const seconds = (this.time + index) / RATE;
      let sum = 0;
      for (const pitch of this.pitches) sum += Math.sin(2 * Math.PI * pitch * seconds);
      frame[index] = sum * this.volume;
    }
    this.time += FRAME_SAMPLES;
    return frame;
  }
}

/** Two seconds of ringing, four of silence, as callers are used to. */
export const ringbackTone = () => new Tone([440, 480], 0.12);
export const RINGBACK = { on: 2000, off: 4000 };
