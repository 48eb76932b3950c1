import { useState } from "react";

/**
 * The text of an input that saves as somebody types. It belongs to whoever types, also after a refusal; left alone it
 * takes over what others store, or the next letter would bring an old text back.
 */
export function useOwnText(stored: string) {
  const [text, setText] = useState(stored);
  const [isFocused, setIsFocused] = useState(false);
  const [known, setKnown] = useState(stored);
  /** What the record held while it was edited, and each text on the way: all of them may still come back from saving. */
  const [own, setOwn] = useState([stored]);
  if (stored !== known && !isFocused) {
    setKnown(stored);
    if (!own.includes(stored)) {
      setText(stored);
      setOwn([stored]);
    }
  }
  return {
    text,
    change: (typed: string) => {
      setText(typed);
      setOwn([...own, stored, typed]);
    },
    focusProps: { onFocus: () => setIsFocused(true), onBlur: () => setIsFocused(false) },
  };
}
