/*
 * Makes parties out of stored frames and tones, which a room steps through by calling speak and
 * hear. Each tells through onEnd that it has nothing more to say.
 */
import type { Party } from "./party";
import { FRAME_MS, type Frame, loudness } from "./sound/frame";
import { Tone } from "./sound/tone";

/** Plays a recording once. */
export function playback(frames: readonly Frame[], onEnd: () => void): Party {
  let next = 0;
  return {
    speak: () => {
      // Comes one step after the last frame, and once only, because next then moves past the
      // length.
      if (next === frames.length) onEnd();
      return frames[next++];
    },
    hear: () => undefined,
  };
}

const QUIET = 0.01;
const QUIET_MS = 1000;
const PATIENCE_MS = 15_000;

/** Plays a recording to an answering machine, after its greeting. */
export function message(frames: readonly Frame[], onEnd: () => void): Party {
  const recording = playback(frames, onEnd);
  let waited = 0;
  let quiet = 0;
  return {
    speak: () => (quiet >= QUIET_MS || waited >= PATIENCE_MS ? recording.speak() : undefined),
    hear: (frame) => {
      waited += FRAME_MS;
      // A loud frame starts the count again; once a full second was quiet the count stays, so that
      // later sound doesn't interrupt the recording.
      if (quiet < QUIET_MS) quiet = loudness(frame) < QUIET ? quiet + FRAME_MS : 0;
    },
  };
}

/** A beep for everybody in a room. */
export function signal(length: number, onEnd: () => void): Party {
  const tone = new Tone([1400]);
  let time = 0;
  return {
    speak: () => {
      if (time >= length) {
        onEnd();
        return undefined;
      }
      time += FRAME_MS;
      return tone.next();
    },
    hear: () => undefined,
  };
}
