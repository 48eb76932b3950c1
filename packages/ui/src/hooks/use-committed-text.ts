import { type KeyboardEvent, type SyntheticEvent, useEffect, useEffectEvent, useRef } from "react";

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/** Tells a text once, when its edit ends: by leaving the control, by Enter in a single line, or when the screen closes. */
export function useCommittedText(onValueCommitted: ((value: string) => void) | undefined) {
  const typed = useRef<string>(undefined);
  const endEdit = () => {
    const text = typed.current;
    typed.current = undefined;
    if (text !== undefined) onValueCommitted?.(text);
  };
  const endAtLast = useEffectEvent(endEdit);
  useEffect(() => () => endAtLast(), []);
  return {
    onInput: ({ currentTarget }: SyntheticEvent<TextControl>) => {
      typed.current = currentTarget.value;
    },
    onBlur: endEdit,
    onKeyDown: ({ key, currentTarget, nativeEvent }: KeyboardEvent<TextControl>) => {
      if (key === "Enter" && currentTarget instanceof HTMLInputElement && !nativeEvent.isComposing) endEdit();
    },
  };
}
