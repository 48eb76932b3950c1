/** A short sine tone each, in hertz and seconds. */
const CUES = {
  tap: { from: 1400, to: 700, length: 0.03 },
  toggle: { from: 500, to: 1000, length: 0.05 },
};
const VOLUME = 0.04;

let speaker: AudioContext | undefined;

/** Plays a quiet sound for a key or a click. */
export function play(cue: keyof typeof CUES): void {
  speaker ??= new AudioContext();
  const context = speaker;
  const { from, to, length } = CUES[cue];
  const end = context.currentTime + length;
  const tone = new OscillatorNode(context, { frequency: from });
  const volume = new GainNode(context, { gain: VOLUME });
  tone.frequency.exponentialRampToValueAtTime(to, end);
  // Fades to nothing, or the end of the tone would click.
  volume.gain.exponentialRampToValueAtTime(0.0001, end);
  tone.connect(volume).connect(context.destination);
  tone.start();
  tone.stop(end);
  void context.resume();
}

/** Switches are marked with `data-sound`. Keys, clicks and labels all change the hidden checkbox behind them. */
export function playMarkedCues(): () => void {
  const listen = ({ target }: Event) => {
    const control = target instanceof HTMLInputElement && target.previousElementSibling;
    if (control instanceof HTMLElement && control.dataset["sound"] === "toggle") play("toggle");
  };
  document.addEventListener("change", listen);
  return () => document.removeEventListener("change", listen);
}
