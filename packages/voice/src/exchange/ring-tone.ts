/*
 * Plays a two-tone ring on the ringtone speakers until the returned function is called or the
 * scheduled cycles run out. Both oscillators sound without pause; the gain they share opens and
 * shuts to make the rhythm.
 */
import { borrowContext } from "./audio-context";
import type { SoundDevices } from "./sound-devices";

const PITCHES_HZ = [440, 480];
const VOLUME = 0.08;
const ON_SECONDS = 2;
const CYCLE_SECONDS = 6;
const CYCLES = 10;

/** Rings on the speaker that the member chose for it. Returns a function that stops it. */
export function ring({ ringtoneDevices }: SoundDevices): () => void {
  const { context, giveBack } = borrowContext();
  const line = context.createMediaStreamDestination();
  const gain = context.createGain();
  gain.gain.value = 0;
  gain.connect(line);
  const start = context.currentTime;
  // Sound runs from 0 to 2 s, 6 to 8 s and so on; the tenth burst ends at 56 s, and then it stays
  // silent.
  for (let cycle = 0; cycle < CYCLES; cycle += 1) {
    gain.gain.setValueAtTime(VOLUME, start + cycle * CYCLE_SECONDS);
    gain.gain.setValueAtTime(0, start + cycle * CYCLE_SECONDS + ON_SECONDS);
  }
  const tones = PITCHES_HZ.map((pitch) => {
    const tone = context.createOscillator();
    tone.frequency.value = pitch;
    tone.connect(gain);
    tone.start();
    return tone;
  });
  const { stop } = ringtoneDevices.play(line.stream);
  return () => {
    for (const tone of tones) tone.stop();
    stop();
    giveBack();
  };
}
