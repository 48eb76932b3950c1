import { useFormattedInput } from "@velto/ui/hooks/use-formatted-input";
import { type ChangeEvent, type KeyboardEvent, type MouseEvent, type SyntheticEvent, useRef, useState } from "react";
import { explainRefusal, readDate, readPastedDate, readTypedDate, writeDate } from "./date-text";

/** Keys that go on with the date; all others begin anew, perhaps in another part of it. */
const TYPED = /^[\d/.-]$/;

export type DateTextOptions = {
  /** "2024-05-01", or empty. */
  value: string;
  /** Told whole dates, and the empty text once the date is cleared. May promise whether it was stored. */
  onValueCommitted: (value: string) => Promise<boolean> | void;
};

/** The text of a date input: half a date is none, and neither is one on the way to the whole year. */
export function useDateText({ value, onValueCommitted }: DateTextOptions) {
  const [typed, setTyped] = useState<{ keys: string; before?: Date; isByKey?: boolean }>({ keys: "" });
  const ref = useRef<HTMLInputElement>(null);
  const { current, refusal, setValue, inputProps } = useFormattedInput<string>({
    value,
    format: (text) => text,
    parse: (text, input) => {
      // A date with a part missing reads as empty too.
      const isCleared = !text && !input?.validity.badInput;
      if (isCleared || readDate(text)) return { value: text };
      return { refusal: explainRefusal(text ? "" : typed.keys, typed.before), isUnfinished: true };
    },
    parsePaste: readPastedDate,
    onValueCommitted,
  });
  const pick = (next: string) => {
    // Parts typed so far would stay, since the input calls itself empty already.
    if (!next && ref.current) ref.current.value = "";
    setValue(next);
    void onValueCommitted(next);
  };
  const beginAnew = ({ currentTarget, type }: SyntheticEvent<HTMLInputElement>) =>
    setTyped({ keys: "", before: readDate(currentTarget.value), isByKey: type === "keydown" });

  return {
    /** The date that the text stands for, or stood for before it became unreadable. */
    date: readDate(current),
    refusal,
    pick,
    inputProps: {
      ...inputProps,
      ref,
      type: "date",
      max: "9999-12-31",
      "aria-invalid": refusal ? true : undefined,
      onChange: (event: ChangeEvent<HTMLInputElement>) => {
        // Begun in the year, it would have changed nothing but that.
        const whole = readTypedDate(typed.keys);
        if (whole) event.currentTarget.value = writeDate(whole);
        const { value: text, validity } = event.currentTarget;
        const isCleared = !text && !validity.badInput;
        // Without a key it comes from the browser's own calendar.
        const isPicked = !typed.isByKey && readDate(text) !== undefined;
        if (isCleared || isPicked) pick(text);
        else inputProps.onChange(event);
      },
      // An empty date begins with the month, also where its day or year was pressed.
      onMouseDown: (event: MouseEvent<HTMLInputElement>) => {
        const { currentTarget: input } = event;
        if (input.value || input.validity.badInput || document.activeElement === input) return;
        event.preventDefault();
        input.focus();
      },
      onFocus: beginAnew,
      onPointerDown: beginAnew,
      onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
        inputProps.onKeyDown(event);
        if (TYPED.test(event.key)) setTyped(({ keys, before }) => ({ keys: keys + event.key, before, isByKey: true }));
        else if (event.key !== "Enter" && event.key !== "Tab") beginAnew(event);
      },
    },
  };
}
