import { useGetPuck, type OnAction } from "@puckeditor/core";
import { createContext, use, useEffect, useState } from "react";

/** The page builder records a step once changes have paused for a quarter of a second. */
const STEP_PAUSE = 250;
const UNRECORDED = new Set(["registerZone", "unregisterZone", "set", "setData", "setUi"]);

/** Remembers when the letter last changed. */
export function createChangeClock() {
  let last = -Infinity;
  const onAction: OnAction = ({ type }) => {
    if (!UNRECORDED.has(type)) last = performance.now();
  };
  return { onAction, untilRecorded: () => last + STEP_PAUSE + 10 - performance.now() };
}

export const ChangeClockContext = createContext(createChangeClock());

/** Undo and redo. They wait for a change that isn't recorded yet, which would otherwise overwrite what was undone. */
export function useLetterHistory() {
  const getPuck = useGetPuck();
  const clock = use(ChangeClockContext);
  const [history] = useState(() => {
    let waiting: ReturnType<typeof setTimeout> | undefined;
    const step = (direction: "back" | "forward") => {
      clearTimeout(waiting);
      const pause = clock.untilRecorded();
      if (pause > 0) waiting = setTimeout(() => step(direction), pause);
      else getPuck().history[direction]();
    };
    return { undo: () => step("back"), redo: () => step("forward"), stop: () => clearTimeout(waiting) };
  });
  useEffect(() => history.stop, [history]);
  return history;
}
