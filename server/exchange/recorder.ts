import { FRAME_MS, type Frame } from "./sound/frame";
import { encodeWav } from "./sound/wav";

/** Long recordings are split, so that each part can be sent in one request. */
const PART_FRAMES = (15 * 60_000) / FRAME_MS;

export interface Recorder {
  hear: (frame: Frame) => void;
  end: () => void;
}

export function recorder(keep: (sound: Buffer) => void): Recorder {
  let frames: Frame[] = [];
  const end = () => {
    if (frames.length > 0) keep(encodeWav(frames));
    frames = [];
  };
  return {
    hear: (frame) => {
      frames.push(frame);
      if (frames.length === PART_FRAMES) end();
    },
    end,
  };
}
