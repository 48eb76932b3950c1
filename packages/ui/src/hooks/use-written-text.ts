import { type FocusEvent, useLayoutEffect, useRef } from "react";
import { rewriteText } from "../lib/input/rewrite-text";

/**
 * The text of an input that others write into as well: a colleague's value, a step, the form that a number gets on Enter.
 * While the input has the focus such a text is selected as a whole, or what is typed next would stand behind it.
 */
export function useWrittenText(text: string) {
  const focused = useRef<HTMLInputElement>(null);
  const typed = useRef(text);
  const isWriting = useRef(false);
  const input = () => (focused.current === document.activeElement ? focused.current : null);
  useLayoutEffect(() => {
    if (text !== typed.current) input()?.select();
    typed.current = text;
  }, [text]);
  return {
    /** The input, once it has had the focus. */
    focused,
    onFocusCapture: ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
      focused.current = currentTarget;
    },
    /** Sets a text that the member types: it isn't selected, so that they can go on with it. */
    type: (next: string) => {
      typed.current = next;
    },
    /**
     * Sets any other text; Ctrl+Z takes it back. A pasted text isn't selected either, so that the member can go on with
     * it.
     */
    write: (next: string, isPasted = false) => {
      const target = input();
      if (!target || target.value === next) return;
      isWriting.current = true;
      rewriteText(target, next);
      isWriting.current = false;
      typed.current = next;
      if (!isPasted) target.select();
    },
    /** Whether the input's own event tells of that. */
    isWriting: () => isWriting.current,
  };
}
