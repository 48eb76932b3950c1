import { announce } from "@velto/ui/lib/screen-reader/announce";
import { type RefObject, useEffect, useRef } from "react";

/** What the agent has said, and what it asks before it goes on. */
const WORDS = "[data-slot=bubble-content], [data-slot=input-request] > p";

/** Has screen readers read the end of an answer once it is whole: piece by piece it would come in tatters. */
export function useSpokenAnswer(isBusy: boolean, transcript: RefObject<HTMLElement | null>): void {
  const wasBusy = useRef(false);
  useEffect(() => {
    if (wasBusy.current && !isBusy) {
      const last = [...(transcript.current?.querySelectorAll<HTMLElement>(WORDS) ?? [])].at(-1);
      if (last) announce(last.innerText);
    }
    wasBusy.current = isBusy;
  }, [isBusy, transcript]);
}
