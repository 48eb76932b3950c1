import type { Party } from "./party";
import { FRAME_MS, type Frame, loudness } from "./sound/frame";
import { Tone } from "./sound/tone";
import { encodeWav } from "./sound/wav";

const BEEP_MS = 400;
const QUIET = 0.01;
const LONGEST_MS = 120_000;
/** A caller who is silent for this long has finished the message. */
const END_SILENCE_MS = 5000;
const SHORTEST_SPEECH_MS = 500;

export interface VoicemailBox extends Party {
  /** Returns the recorded message, or nothing if the caller was silent. */
  readonly finish: () => Buffer | undefined;
}

/** Greets the caller, beeps and records the message. */
export function voicemailBox(greeting: readonly Frame[], onDone: () => void): VoicemailBox {
  const beep = new Tone([1000]);
  const heard: Frame[] = [];
  let next = 0;
  let beeped = 0;
  let spoken = 0;
  let silent = 0;
  let isDone = false;
  return {
    speak: () => {
      if (next < greeting.length) return greeting[next++];
      if (beeped >= BEEP_MS) return undefined;
      beeped += FRAME_MS;
      return beep.next();
    },
    hear: (frame) => {
      if (beeped < BEEP_MS || isDone) return;
      heard.push(frame);
      const isLoud = loudness(frame) > QUIET;
      if (isLoud) spoken += FRAME_MS;
      silent = isLoud ? 0 : silent + FRAME_MS;
      if (silent < END_SILENCE_MS && heard.length * FRAME_MS < LONGEST_MS) return;
      isDone = true;
      onDone();
    },
    finish: () => (spoken >= SHORTEST_SPEECH_MS ? encodeWav(heard) : undefined),
  };
}
