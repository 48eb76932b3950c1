import { FRAME_MS, type Frame } from "./sound/frame";
import { encodeWav } from "./sound/wav";

/** Long recordings are split, so that each part can be sent in one request. */
const PART_FRAMES = (15 * 60_000) / FRAME_MS;

export interface Recorder {
  hear: (frame: Frame) => void;
  end: () => void;
}

export function recorder(keep: (sound: Buffer, startedAt: number) => void): Recorder {
  let frames: Frame[] = [];
  let startedAt = 0;
  const end = () => {
    if (frames.length > 0) keep(encodeWav(frames), startedAt);
    frames = [];
  };
  return {
    hear: (frame) => {
      if (frames.length === 0) startedAt = Date.now();
      frames.push(frame);
      if (frames.length === PART_FRAMES) end();
    },
    end,
  };
}
