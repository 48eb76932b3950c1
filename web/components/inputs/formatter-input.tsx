import { Input, type InputProps } from "@velto/ui/components/input";
import { type CompositionEvent, type KeyboardEvent, useRef, useState } from "react";

type TextField = HTMLInputElement;

/**
 * The kit's input for a formatter, which tells of values by itself. While an input method is at work the text belongs to that:
 * formatted in between, its digits would come twice. What it has made is then typed in at once.
 */
export function FormatterInput({ value, onChange, onKeyDown, ...props }: Omit<InputProps, "onValueChange">) {
  const [composed, setComposed] = useState<string>();
  const before = useRef({ text: "", start: 0, end: 0 });
  const type = (event: CompositionEvent<TextField>) => {
    const { currentTarget: input, data } = event;
    const { text, start, end } = before.current;
    setComposed(undefined);
    input.value = text;
    input.setSelectionRange(start, end);
    // By it the formatter learns where the caret is.
    onKeyDown?.(event as unknown as Parameters<typeof onKeyDown>[0]);
    document.execCommand("insertText", false, data);
  };
  return (
    <Input
      {...props}
      value={composed ?? value}
      onKeyDown={(event) => {
        if (!(event as KeyboardEvent).nativeEvent.isComposing) onKeyDown?.(event);
      }}
      onChange={(event) => {
        if ((event.nativeEvent as InputEvent).isComposing) setComposed(event.currentTarget.value);
        else onChange?.(event);
      }}
      onCompositionStart={({ currentTarget: { value: text, selectionStart, selectionEnd } }) => {
        before.current = { text, start: selectionStart ?? 0, end: selectionEnd ?? 0 };
      }}
      onCompositionEnd={type}
    />
  );
}
