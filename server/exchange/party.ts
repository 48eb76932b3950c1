import type { Frame } from "./sound/frame";

/** Anybody on a call, twenty milliseconds at a time. */
export interface Party {
  /** What it says; nothing while it is silent. */
  speak(): Frame | undefined;
  hear(frame: Frame): void;
  /** The words of its latest phrase, where this machine knows them: it plays people, and understands nobody. */
  said?(): string;
}

/** More than this much late sound is dropped: people rather miss a word than talk over each other. */
const MAX_WAITING = 6;

/** Sound that comes in its own time, taken out at the room's pace. */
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

/** The two ends of a wire between two rooms. */
export function trunk(): [Party, Party] {
  const [there, back] = [new Inlet(), new Inlet()];
  return [
    { speak: () => back.take(), hear: (frame) => there.push(frame) },
    { speak: () => there.take(), hear: (frame) => back.push(frame) },
  ];
}
