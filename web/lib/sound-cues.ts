/** A short sine tone each, in hertz and seconds. */
const CUES = {
  tap: { from: 1400, to: 700, length: 0.03 },
  toggle: { from: 500, to: 1000, length: 0.05 },
};
const VOLUME = 0.04;

let speaker: AudioContext | undefined;

/** Answers a key or a press with a quiet sound. */
export function play(cue: keyof typeof CUES): void {
  speaker ??= new AudioContext();
  const context = speaker;
  const { from, to, length } = CUES[cue];
  const end = context.currentTime + length;
  const tone = new OscillatorNode(context, { frequency: from });
  const volume = new GainNode(context, { gain: VOLUME });
  tone.frequency.exponentialRampToValueAtTime(to, end);
  // To nothing, or the end would crack.
  volume.gain.exponentialRampToValueAtTime(0.0001, end);
  tone.connect(volume).connect(context.destination);
  tone.start();
  tone.stop(end);
  void context.resume();
}

/** Switches are marked with `data-sound`. Keys, presses and labels all reach the hidden box behind them. */
export function playMarkedCues(): () => void {
  const listen = ({ target }: Event) => {
    const control = target instanceof HTMLInputElement && target.previousElementSibling;
    if (control instanceof HTMLElement && control.dataset["sound"] === "toggle") play("toggle");
  };
  document.addEventListener("change", listen);
  return () => document.removeEventListener("change", listen);
}
