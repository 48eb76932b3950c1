import { createContext, use, useEffect, useEffectEvent } from "react";
import { isPageBuilderKey } from "./letter-keys";

/** Handles a key of the letter, and returns whether it did. */
type PressKey = (event: KeyboardEvent) => boolean;

/**
 * After a press beside all controls, the focus is on an element around the designer, or on none. Other keys of the
 * window have been handled by the designer, or aren't meant for it.
 */
const isAround = ({ target }: KeyboardEvent) => (target as Element).querySelector(".letter-sheet") !== null;

/**
 * Replaces the page builder's own shortcuts in a document. Those remove a block while the member types on the sheet,
 * repeat while the key is held, and undo the letter from any text field of the window.
 */
export function createLetterShortcuts() {
  let press: PressKey = () => false;
  return {
    answer: (next: PressKey) => {
      press = next;
    },
    /** Must come before the page builder's own listener: both listen on the document. */
    listen: (target: Document) => {
      const onKeyDown = (event: KeyboardEvent) => {
        if (!isPageBuilderKey(event)) return;
        event.stopImmediatePropagation();
        if ((target !== document || isAround(event)) && press(event)) event.preventDefault();
      };
      target.addEventListener("keydown", onKeyDown);
      return () => target.removeEventListener("keydown", onKeyDown);
    },
  };
}

export const LetterShortcutsContext = createContext(createLetterShortcuts());

/** Handles the keys of the window, or of the sheet's frame, whose events the window doesn't get. */
export function useShortcutsOf(target: Document | undefined): void {
  const { listen } = use(LetterShortcutsContext);
  useEffect(() => (target ? listen(target) : undefined), [listen, target]);
}

export function useShortcutAnswer(pressKey: PressKey): void {
  const { answer } = use(LetterShortcutsContext);
  const press = useEffectEvent(pressKey);
  useEffect(() => {
    answer((event) => press(event));
    return () => answer(() => false);
  }, [answer]);
}
