export type PlaybackState = {
  paused: boolean;
  /** 1 is the speed at which it was recorded. */
  rate: number;
  /** From 0 to 1; a muted player keeps it. */
  volume: number;
  muted: boolean;
  /** All times in seconds. */
  time: number;
  start: number;
  end: number;
};

const IDLE: PlaybackState = { paused: true, rate: 1, volume: 1, muted: false, time: 0, start: 0, end: 0 };

const EVENTS = [
  "durationchange",
  "emptied",
  "ended",
  "loadedmetadata",
  "pause",
  "play",
  "progress",
  "ratechange",
  "seeked",
  "seeking",
  "timeupdate",
  "volumechange",
];

/** Recordings written without a length report an endless one. */
const finite = (seconds: number) => (Number.isFinite(seconds) ? seconds : 0);

function readState(audio: HTMLAudioElement): PlaybackState {
  const { paused, playbackRate: rate, volume, muted, currentTime, seekable } = audio;
  const known = seekable.length > 0;
  return {
    paused,
    rate,
    volume,
    muted,
    time: finite(currentTime),
    start: known ? finite(seekable.start(0)) : 0,
    end: known ? finite(seekable.end(seekable.length - 1)) : 0,
  };
}

/** One audio element as a store: the controls read its state and ask it for changes. One of them is heard at a time. */
export class AudioPlayer {
  static #heard: AudioPlayer | undefined;
  #state = IDLE;
  #audio: HTMLAudioElement | null = null;
  readonly #listeners = new Set<() => void>();

  readonly getState = (): PlaybackState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  /** For the element's `ref`. */
  readonly attach = (audio: HTMLAudioElement | null): (() => void) | undefined => {
    if (!audio) return;
    this.#audio = audio;
    for (const event of EVENTS) audio.addEventListener(event, this.#read);
    this.#read();
    return () => {
      for (const event of EVENTS) audio.removeEventListener(event, this.#read);
      audio.pause();
      this.#audio = null;
    };
  };

  play(): void {
    if (AudioPlayer.#heard !== this) AudioPlayer.#heard?.pause();
    AudioPlayer.#heard = this;
    // A recording that can't be played stays paused, and that is what the button shows.
    this.#audio?.play().catch(() => this.#read());
  }

  pause(): void {
    this.#audio?.pause();
  }

  setRate(rate: number): void {
    this.#change({ playbackRate: rate });
  }

  setMuted(muted: boolean): void {
    // Sound comes back even when it was turned down to nothing before.
    const silent = !muted && this.#state.volume === 0;
    this.#change({ muted, ...(silent && { volume: 0.5 }) });
  }

  setVolume(volume: number): void {
    this.#change({ volume, ...(volume > 0 && { muted: false }) });
  }

  seek(time: number): void {
    this.#change({ currentTime: time });
  }

  #change(values: Partial<Pick<HTMLAudioElement, "playbackRate" | "muted" | "volume" | "currentTime">>): void {
    if (this.#audio) Object.assign(this.#audio, values);
    this.#read();
  }

  readonly #read = (): void => {
    if (!this.#audio) return;
    this.#state = readState(this.#audio);
    for (const listener of this.#listeners) listener();
  };
}
