import { useState } from "react";

/**
 * State after a text was stored. `own` holds the texts that a save may still report back: the one before the edit and
 * all typed ones.
 */
const settled = (text: string) => ({ text, known: text, own: [text] });

/**
 * The text of an input that saves while the member types. What they have typed stays, also after a refusal. Once they
 * have left the input, it follows colleagues' changes: otherwise the next letter would restore an old text.
 */
export function useOwnText(stored: string) {
  const [isFocused, setIsFocused] = useState(false);
  const [shown, setShown] = useState(() => settled(stored));
  const { text, known, own } = shown;
  if (stored !== known && !isFocused) setShown(own.includes(stored) ? { text, known: stored, own } : settled(stored));
  return {
    text,
    /** Once the text is known to be stored, a colleague's return to an earlier text counts as a change. */
    change: async (typed: string, storing: Promise<boolean> | void) => {
      const edited = [...own, stored, typed];
      setShown({ text: typed, known, own: edited });
      if (await storing) setShown((current) => (current.own === edited ? settled(typed) : current));
    },
    focusProps: { onFocus: () => setIsFocused(true), onBlur: () => setIsFocused(false) },
  };
}
