/*
 * Turns a dialled test number into timed events: the number's behaviour sets timers that answer
 * with a played party, fail the call or hang up. The dialling side learns of them through the two
 * callbacks.
 */
import type { TerminalStatus } from "@velto/voice/exchange/reports";
import type { Party } from "./party";
import { behaviourOf, fax, machine, person } from "./person";

export interface FarEvents {
  readonly onAnswer: (party: Party, about?: { answeredBy?: "machine_start" | "fax"; refusesHold?: boolean }) => void;
  readonly onEnd: (status: TerminalStatus) => void;
}

/** What can be asked of a telephone that was dialled. */
export interface FarEnd {
  hangUp(): void;
}

/** Plays people at the test numbers, as the telephone company would reach them. */
export function dialTestNumber(number: string, { onAnswer, onEnd }: FarEvents): FarEnd {
  const { answersAfterMs, fails, failsAfterMs, answeredBy, hangsUpAfterMs, refusesHold } = behaviourOf(number);
  const timers = new Set<ReturnType<typeof setTimeout>>();
  const after = (delay: number | undefined, work: () => void) => {
    // A step that the behaviour doesn't name has no delay and never happens.
    if (delay !== undefined) timers.add(setTimeout(work, delay));
  };
  if (fails) after(failsAfterMs, () => onEnd(fails));
  after(answersAfterMs, () => {
    const party = answeredBy === "fax" ? fax() : answeredBy ? machine(number) : person(number);
    onAnswer(party, { ...(answeredBy && { answeredBy }), ...(refusesHold && { refusesHold }) });
    // Counted from the answer: for a number ending in 0195 that is 4000 + 5000 = 9000 ms after
    // dialling.
    after(hangsUpAfterMs, () => onEnd("completed"));
  });
  return {
    hangUp: () => {
      // Stops an answer still to come as well, and onEnd isn't called.
      for (const timer of timers) clearTimeout(timer);
    },
  };
}
