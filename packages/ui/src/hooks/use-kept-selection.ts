import { type SyntheticEvent, useLayoutEffect, useRef } from "react";

/**
 * An input that was entered is selected as a whole: what is typed replaces it. When a colleague's value takes the place of
 * the text meanwhile it has to stay selected, or the two would be written one behind the other.
 */
export function useKeptSelection(text: string) {
  const selected = useRef<HTMLInputElement>(undefined);
  useLayoutEffect(() => {
    if (selected.current === document.activeElement) selected.current?.select();
  }, [text]);
  return {
    onSelect: ({ currentTarget: input }: SyntheticEvent<HTMLInputElement>) => {
      const isWhole = input.value !== "" && input.selectionStart === 0 && input.selectionEnd === input.value.length;
      selected.current = isWhole ? input : undefined;
    },
    /** For each change that somebody makes in the input: that text is theirs to go on with. */
    release: () => {
      selected.current = undefined;
    },
  };
}
