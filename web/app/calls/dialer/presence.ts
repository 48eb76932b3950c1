import { useInterval } from "@velto/ui/hooks/use-interval";
import { useEffect } from "react";
import { desktop } from "@/lib/desktop";

// A lead who answers must reach a person. Whether the member is at the desk shows in the mouse and keyboard of the whole
// computer, where the platform tells of them, and in their talks.

const MINUTE = 60_000;
const LONGEST_AWAY = 10 * MINUTE;
const TOUCHES = ["pointermove", "pointerdown", "wheel", "keydown"] as const;

let usedAt = 0;
/** Time on the telephone since then, which needs neither mouse nor keyboard. */
let talked = 0;
/**
 * A long absence lasts until the member starts the dialer: the mouse also moves when they open a laptop in the morning.
 * It begins with the program, which they may have left with the dialer on.
 */
let isMissed = true;

const isIdle = () => Date.now() - usedAt - talked > LONGEST_AWAY;

export const isAway = (): boolean => isMissed || isIdle();

export function noteUse(): void {
  isMissed ||= isIdle();
  usedAt = Date.now();
  talked = 0;
}

/** The member has asked for the next call. */
export function comeBack(): void {
  noteUse();
  isMissed = false;
}

/** "Still there?" outlives the dialer's row, which not every page has. */
let isQuestionOpen = false;
export const keepQuestion = (isOpen: boolean): void => void (isQuestionOpen = isOpen);
export const wasAsked = (): boolean => isQuestionOpen;

export const noteMinuteOfTalk = (): void => void (talked += MINUTE);

/** Counts a live talk with a person. With an empty chair nobody stays on the line for a minute. */
export const useTalkTime = (isTalk: boolean): void => useInterval(noteMinuteOfTalk, isTalk ? MINUTE : null);

/** Watches whether the member is at this computer, on every page. */
export function usePresence(): void {
  useEffect(() => {
    for (const name of TOUCHES) window.addEventListener(name, noteUse, { capture: true, passive: true });
    return () => {
      for (const name of TOUCHES) window.removeEventListener(name, noteUse, { capture: true });
    };
  }, []);
  useInterval(() => {
    desktop.isComputerUsed().then(
      (isUsed) => isUsed && noteUse(),
      () => undefined,
    );
  }, MINUTE);
}
