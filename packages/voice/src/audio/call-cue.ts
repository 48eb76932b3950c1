const PITCH_HZ = 440;
const VOLUME = 0.06;

/**
 * A short tone when the member places a call, until the telephone service's own ringing begins. Returns a function that
 * stops it.
 */
export function playCallCue(): () => void {
  if (typeof AudioContext === "undefined") return () => undefined;
  let context: AudioContext;
  try {
    context = new AudioContext();
  } catch {
    return () => undefined;
  }
  let closed = false;
  const close = () => {
    if (closed) return;
    closed = true;
    context.close().catch(() => undefined);
  };
  try {
    const tone = context.createOscillator();
    const gain = context.createGain();
    tone.frequency.value = PITCH_HZ;
    const start = context.currentTime;
    gain.gain.setValueAtTime(0, start);
    gain.gain.linearRampToValueAtTime(VOLUME, start + 0.01);
    gain.gain.linearRampToValueAtTime(0, start + 0.15);
    tone.connect(gain).connect(context.destination);
    tone.addEventListener("ended", close);
    tone.start(start);
    tone.stop(start + 0.16);
    context.resume().then(() => context.state === "running" || close(), close);
  } catch {
    close();
  }
  return close;
}
