import { createContext, use, useEffect, useEffectEvent } from "react";
import { isPageBuilderKey } from "./letter-keys";

/** Acts on a key of the letter and tells whether it did. */
export type PressKey = (event: KeyboardEvent) => boolean;

export const PressKeyContext = createContext<PressKey>(() => false);

/**
 * Keeps the page builder's own shortcuts from a document, and acts on the letter's in their place. Theirs remove a block
 * while somebody types on the sheet, repeat while the key is held, and undo the letter from any text field of the window.
 */
function listen(target: Document, press: PressKey): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isPageBuilderKey(event)) return;
    // The page builder listens on the same element, and after this one.
    event.stopImmediatePropagation();
    if (press(event)) event.preventDefault();
  };
  target.addEventListener("keydown", onKeyDown);
  return () => target.removeEventListener("keydown", onKeyDown);
}

/** The keys of the sheet's frame, which the window doesn't hear. */
export function useFrameKeys(sheet: Document | undefined): void {
  const press = useEffectEvent(use(PressKeyContext));
  useEffect(() => (sheet ? listen(sheet, (event) => press(event)) : undefined), [sheet]);
}

/** In the window only what is pressed while nothing has the focus is meant for the letter; the designer hears the rest. */
export function useWindowKeys(pressKey: PressKey): void {
  const press = useEffectEvent(pressKey);
  useEffect(() => listen(document, (event) => event.target === document.body && press(event)), []);
}
