import { useState } from "react";

/** A text that is stored. `own` are those that may still come back from saving: the one before the edit and all typed. */
const settled = (text: string) => ({ text, known: text, own: [text] });

/**
 * The text of an input that saves as somebody types. It belongs to whoever types, also after a refusal; left alone it
 * takes over what others store, or the next letter would bring an old text back.
 */
export function useOwnText(stored: string) {
  const [isFocused, setIsFocused] = useState(false);
  const [shown, setShown] = useState(() => settled(stored));
  const { text, known, own } = shown;
  if (stored !== known && !isFocused) setShown(own.includes(stored) ? { text, known: stored, own } : settled(stored));
  return {
    text,
    /** Whoever tells that the text was stored lets others bring the earlier one back from then on. */
    change: async (typed: string, storing: Promise<boolean> | void) => {
      const edited = [...own, stored, typed];
      setShown({ text: typed, known, own: edited });
      if (await storing) setShown((current) => (current.own === edited ? settled(typed) : current));
    },
    focusProps: { onFocus: () => setIsFocused(true), onBlur: () => setIsFocused(false) },
  };
}
