import type { Party } from "./party";
import { FRAME_MS, type Frame, loudness } from "./sound/frame";
import { Tone } from "./sound/tone";

/** What happens when a test number is called. The last four digits decide. */
export interface Behaviour {
  readonly answersAfterMs?: number;
  /** The call fails in this way and isn't answered. */
  readonly fails?: "busy" | "no_answer" | "failed";
  readonly failsAfterMs?: number;
  readonly answeredBy?: "machine_start" | "fax";
  readonly hangsUpAfterMs?: number;
  readonly refusesHold?: boolean;
}

const BEHAVIOURS: Record<string, Behaviour> = {
  "0190": { fails: "busy", failsAfterMs: 1000 },
  "0191": { fails: "no_answer", failsAfterMs: 25_000 },
  "0192": { answersAfterMs: 4000, answeredBy: "machine_start" },
  "0193": { fails: "failed", failsAfterMs: 500 },
  "0194": { answersAfterMs: 4000, answeredBy: "fax", hangsUpAfterMs: 20_000 },
  "0195": { answersAfterMs: 4000, hangsUpAfterMs: 5000 },
  "0196": { answersAfterMs: 4000, refusesHold: true },
};

export const behaviourOf = (number: string): Behaviour => BEHAVIOURS[number.slice(-4)] ?? { answersAfterMs: 4000 };

/** Each number has its own pitch, so that a test can hear who is on the call. */
export const pitchOf = (number: string): number => 400 + Number(number.slice(-2)) * 12;

const SPOKEN_LOUDNESS = 0.02;
const PHRASE_MS = 1800;
const PAUSE_MS = 900;
const SYLLABLE_MS = 240;
const SYLLABLE_GAP_MS = 60;

const TALK = [
  "Hello?",
  "Yes, this is a good time.",
  "We found a house, and the sellers want an answer this week.",
  "What would we pay each month?",
  "That sounds fine. Which papers do you need from us?",
  "I can send the pay stubs tonight.",
  "Thank you, that helps.",
];

/** Talks in phrases, lets others finish and answers them. */
export function person(number: string): Party {
  const voice = new Tone([pitchOf(number)]);
  let time = 0;
  let phraseEnd = PHRASE_MS / 2;
  let pauseEnd = phraseEnd + PAUSE_MS;
  let phrases = 0;
  return {
    said: () => TALK[phrases++ % TALK.length]!,
    speak: (): Frame | undefined => {
      time += FRAME_MS;
      const frame = voice.next();
      if (time >= pauseEnd) {
        phraseEnd = time + PHRASE_MS;
        pauseEnd = phraseEnd + PAUSE_MS;
      }
      const isBetweenSyllables = time % SYLLABLE_MS < SYLLABLE_GAP_MS;
      return time < phraseEnd && !isBetweenSyllables ? frame : undefined;
    },
    hear: (frame) => {
      // A person who is spoken to while pausing waits until the other has finished.
      if (time >= phraseEnd && loudness(frame) > SPOKEN_LOUDNESS)
        pauseEnd = Math.min(time + PAUSE_MS, phraseEnd + 6000);
    },
  };
}

const GREETING_MS = 3000;
const BEEP_MS = 400;

/** Greets, beeps and listens. */
export function machine(number: string): Party {
  const voice = new Tone([pitchOf(number)]);
  const beep = new Tone([1000]);
  let time = 0;
  return {
    speak: () => {
      time += FRAME_MS;
      if (time < GREETING_MS) return time % SYLLABLE_MS < SYLLABLE_GAP_MS ? undefined : voice.next();
      return time < GREETING_MS + BEEP_MS ? beep.next() : undefined;
    },
    hear: () => undefined,
  };
}

export function fax(): Party {
  const screech = new Tone([2100]);
  return { speak: () => screech.next(), hear: () => undefined };
}
