import { useFormattedInput } from "@velto/ui/hooks/use-formatted-input";
import { CONTROLS } from "@velto/ui/lib/focus/controls";
import {
  type ChangeEvent,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type SyntheticEvent,
  useRef,
  useState,
} from "react";
import {
  explainRefusal,
  hasSeparator,
  partTyped,
  readDate,
  readPastedDate,
  readTypedDate,
  writeDate,
  writeSeparated,
} from "./date-text";

/** Keys that go on with the date; all others begin anew, perhaps in another part of it. */
const TYPED = /^[\d/.-]$/;

export type DateTextOptions = {
  /** "2024-05-01", or empty. */
  value: string;
  /** Told whole dates, and the empty text once the date is cleared. May promise whether it was stored. */
  onValueCommitted?: ((value: string) => Promise<boolean> | void) | undefined;
  /** Told the same as soon as it is typed, for the page's own state; what the edit began with while it is half a date. */
  onValueChange?: ((value: string) => void) | undefined;
};

interface Typed {
  keys: string;
  before?: Date;
  /** In which part of the date separated keys began. */
  part: number;
  isByKey?: boolean;
  /** Ended by Enter: the next key begins another date. */
  isOver?: boolean;
  /** As any other text, it may be selected as a whole. The input knows of its parts alone. */
  isSelected?: boolean;
}

/** The text of a date input: half a date is none, and neither is one on the way to the whole year. */
export function useDateText({ value, onValueCommitted, onValueChange }: DateTextOptions) {
  const [typed, setTyped] = useState<Typed>({ keys: "", part: 0 });
  const ref = useRef<HTMLInputElement>(null);
  const { current, refusal, setValue, commitValue, typeText, inputProps } = useFormattedInput<string>({
    value,
    format: (text) => text,
    parse: (text, input) => {
      // A date with a part missing reads as empty too.
      const isCleared = !text && !input?.validity.badInput;
      if (isCleared || readDate(text)) return { value: text };
      const { keys, before } = typed;
      return { refusal: explainRefusal(text ? "" : keys, before), isUnfinished: true, keys };
    },
    parsePaste: readPastedDate,
    ...(onValueCommitted && { onValueCommitted }),
    ...(onValueChange && { onValueChange }),
  });
  const pick = (next: string) => {
    // Parts typed so far would stay, since the input calls itself empty already.
    if (!next && ref.current) ref.current.value = "";
    setValue(next);
    commitValue(next);
  };
  const beginAnew = ({ type }: SyntheticEvent) => setTyped({ keys: "", part: 0, isByKey: type === "keydown" });

  const typeKey = (event: KeyboardEvent<HTMLInputElement>, key = event.key) => {
    const input = event.currentTarget;
    const earlier = typed.isOver || readTypedDate(typed.keys) ? "" : typed.keys;
    const before = earlier ? typed.before : readDate(input.value);
    const keys = earlier + key;
    const isFirst = hasSeparator(key) && !hasSeparator(earlier);
    const part = isFirst ? partTyped(earlier, before, input.value) : typed.part;
    takeKeys(event, { keys, before, part, isByKey: true });
  };
  const takeKeys = (event: KeyboardEvent<HTMLInputElement>, next: Typed) => {
    const { keys, before, part } = next;
    setTyped(next);
    if (!hasSeparator(keys)) return;
    // The input would run the digits on both sides together.
    event.preventDefault();
    const input = event.currentTarget;
    const text = writeSeparated(keys, before, part);
    if (text) input.value = text;
    const isWhole = text !== undefined && readDate(text) !== undefined;
    const refusal = explainRefusal(keys, before);
    typeText(input.value, isWhole ? { value: text } : { refusal, isUnfinished: true, keys });
  };

  /** The input knows nothing of separated keys: its own Tab would go on to the next part of the date. */
  const leave = (event: KeyboardEvent<HTMLInputElement>) => {
    if (!hasSeparator(typed.keys)) return;
    const controls = [...document.querySelectorAll<HTMLElement>(CONTROLS)].filter((each) => each.checkVisibility());
    const next = controls[controls.indexOf(event.currentTarget) + (event.shiftKey ? -1 : 1)];
    if (!next) return;
    event.preventDefault();
    next.focus();
  };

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
      // The input tells of a focus also when that moves between its parts.
      onBlur: (event: FocusEvent<HTMLInputElement>) => {
        inputProps.onBlur(event);
        beginAnew(event);
      },
      onPointerDown: beginAnew,
      onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
        inputProps.onKeyDown(event);
        const isCommand = event.ctrlKey || event.metaKey || event.altKey;
        const fewer = typed.keys.slice(0, -1);
        if (TYPED.test(event.key) && !isCommand) typeKey(event);
        else if (event.key === " ") {
          // The browser's own calendar would open, and take the next keys. Between two parts, as in "1 2 2027", it parts them.
          event.preventDefault();
          if (/\d$/.test(typed.keys) && !typed.isOver && !readTypedDate(typed.keys)) typeKey(event, "/");
        }
        // The input would empty the part where the keys began: "1/2/1985", corrected to 1986, became June.
        else if (event.key === "Backspace" && !isCommand && !typed.isOver && hasSeparator(fewer))
          takeKeys(event, { ...typed, keys: fewer });
        else if (/^(Backspace|Delete)$/.test(event.key) && typed.isSelected) {
          event.preventDefault();
          beginAnew(event);
          pick("");
        } else if (/^a$/i.test(event.key) && (event.ctrlKey || event.metaKey))
          setTyped({ keys: "", part: 0, isByKey: true, isSelected: true });
        else if (event.key === "Enter") setTyped({ ...typed, isOver: true });
        else if (event.key === "Tab") leave(event);
        else beginAnew(event);
      },
    },
  };
}
