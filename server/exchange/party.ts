import type { Frame } from "./sound/frame";

/** Anybody on a call, in steps of twenty milliseconds. */
export interface Party {
  /** The party's next frame of sound; nothing while it is silent. */
  speak(): Frame | undefined;
  hear(frame: Frame): void;
  /** The words of the latest phrase. Only played people have them: the exchange recognises no speech. */
  said?(): string;
}

/** Late sound beyond this many frames is dropped: missing a word is better than talking over each other. */
const MAX_WAITING = 6;

/** Holds sound that arrives irregularly until the room takes it at its own pace. */
export class Inlet {
  private readonly waiting: Frame[] = [];
  push(frame: Frame): void {
    this.waiting.push(frame);
    if (this.waiting.length > MAX_WAITING) this.waiting.splice(0, this.waiting.length - MAX_WAITING);
  }
  take(): Frame | undefined {
    return this.waiting.shift();
  }
}

/** Connects two rooms: each end passes on what the other room says. */
export function trunk(): [Party, Party] {
  const [there, back] = [new Inlet(), new Inlet()];
  return [
    { speak: () => back.take(), hear: (frame) => there.push(frame) },
    { speak: () => there.take(), hear: (frame) => back.push(frame) },
  ];
}
