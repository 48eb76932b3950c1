import { type RefObject, useEffect, useRef } from "react";
import { CONTROLS } from "./controls";
import { rewriteText } from "./rewrite-text";

// Whoever opens something types on at once. While it is on its way the letters would be lost, or set off keys of the page.

/** Takes letters out of sight, to be typed where they belong once that is there. */
export function catchLetters(label: string, place: Element): HTMLInputElement {
  const input = document.createElement("input");
  input.ariaLabel = label;
  input.tabIndex = -1;
  input.className = "sr-only";
  input.addEventListener("keydown", (event) => {
    if (event.key !== "Tab" || event.shiftKey) return;
    event.preventDefault();
    document.execCommand("insertText", false, "\t");
  });
  place.append(input);
  return input;
}

/** Types what was caught into a control and, for each Tab, into those after it. */
export function passLetters(input: HTMLInputElement, first: HTMLElement): void {
  const typed = input.value;
  const controls = [...document.querySelectorAll<HTMLElement>(CONTROLS)];
  for (const [index, text] of typed.split("\t").entries()) {
    const control = controls[controls.indexOf(first) + index];
    control?.focus();
    if (!text || !(control instanceof HTMLInputElement)) continue;
    control.select();
    rewriteText(control, text);
  }
  input.remove();
}

interface Waiting {
  input: HTMLInputElement;
  /** What has been added, once the backend has named it. */
  record?: string;
}

let waiting: Waiting | undefined;
const firstFields = new Map<string, HTMLInputElement>();

function end(): void {
  const ended = waiting;
  waiting = undefined;
  ended?.input.remove();
}

function arrive(): void {
  const field = waiting?.record && firstFields.get(waiting.record);
  if (!waiting || !field) return;
  const { input } = waiting;
  waiting = undefined;
  field.select();
  passLetters(input, field);
}

/** For whoever adds a record that is typed into next: its first field gets the focus, and what is typed meanwhile. */
export function typeAhead(label: string) {
  end();
  const own: Waiting = { input: catchLetters(label, document.body) };
  own.input.focus({ preventScroll: true });
  // Who goes elsewhere meanwhile types there.
  own.input.addEventListener("blur", () => waiting === own && end());
  waiting = own;
  return {
    into: (record: string) => {
      own.record = record;
      // It may be there before the answer that names it.
      arrive();
    },
    end: () => waiting === own && end(),
  };
}

/** For the first field of a record that members add. */
export function useFirstField(record: string): RefObject<HTMLInputElement | null> {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (field.current) firstFields.set(record, field.current);
    arrive();
    return () => void firstFields.delete(record);
  }, [record]);
  return field;
}
