import { FRAME_MS, type Frame, loudness } from "./sound/frame";

const LOUD = 0.015;
const BEGIN_MS = 100;
const END_MS = 700;

/** Reports when a party begins and stops speaking; single words and short breaths don't count. */
export function watchSpeech(onChange: (speaking: boolean) => void): (frame: Frame | undefined) => void {
  let isSpeaking = false;
  let otherwiseMs = 0;
  return (frame) => {
    const isLoud = frame !== undefined && loudness(frame) > LOUD;
    otherwiseMs = isLoud === isSpeaking ? 0 : otherwiseMs + FRAME_MS;
    if (otherwiseMs < (isSpeaking ? END_MS : BEGIN_MS)) return;
    isSpeaking = isLoud;
    otherwiseMs = 0;
    onChange(isSpeaking);
  };
}
