import { createContext, use, useEffect, useEffectEvent } from "react";
import { isPageBuilderKey } from "./letter-keys";

/** Acts on a key of the letter and tells whether it did. */
type PressKey = (event: KeyboardEvent) => boolean;

/**
 * After a press beside all controls what has the focus is something around the whole designer, or nothing. The rest of
 * the window's keys the designer has heard, or they are meant for others.
 */
const isAround = ({ target }: KeyboardEvent) => (target as Element).querySelector(".letter-sheet") !== null;

/**
 * Keeps the page builder's own shortcuts from a document, and acts on the letter's in their place. Theirs remove a block
 * while somebody types on the sheet, repeat while the key is held, and undo the letter from any text field of the window.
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

/** The keys of the window, or of the sheet's frame, which the window doesn't hear. */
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
