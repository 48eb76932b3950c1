/*
 * Measures how loud a stream is each time it is asked, in a borrowed audio context that `close`
 * gives back.
 */
import { borrowContext } from "./audio-context";

const SAMPLES = 512;
/** Speech lies far below the loudest possible sound. */
const GAIN = 5;

export interface LoudnessMeter {
  /** From 0 to 1, over the last few milliseconds. */
  read(): number;
  close(): void;
}

export function loudnessOf(stream: MediaStream): LoudnessMeter {
  const { context, giveBack } = borrowContext();
  const source = context.createMediaStreamSource(stream);
  const analyser = context.createAnalyser();
  analyser.fftSize = SAMPLES;
  source.connect(analyser);
  const samples = new Float32Array(SAMPLES);
  return {
    read: () => {
      analyser.getFloatTimeDomainData(samples);
      const sum = samples.reduce((total, sample) => total + sample * sample, 0);
      // Root mean square, amplified and capped: an RMS of 0.1 reads as 0.5, and 0.2 or more as 1.
      return Math.min(1, Math.sqrt(sum / SAMPLES) * GAIN);
    },
    close: () => {
      source.disconnect();
      giveBack();
    },
  };
}
