import { type RefObject, useEffect, useRef } from "react";
import { CONTROLS } from "../focus/controls";
import { rewriteText } from "./rewrite-text";
import { typeInto } from "./type-into";

// Members type on at once after they open something. While it loads, the letters would be lost, or press shortcuts of
// the page: "Leonora", typed right after "Add Borrower", became "eonora", and "a".

/** Adds a hidden input that catches letters, to be typed into their field once that is there. */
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

/** Types what was caught into a field and, for each Tab, into those after it. */
export function passLetters(input: HTMLInputElement, first: HTMLElement): void {
  const texts = input.value.split("\t");
  const controls = [...document.querySelectorAll<HTMLElement>(CONTROLS)];
  const place = controls.indexOf(first);
  for (const [index, text] of texts.entries()) {
    const control = controls[place + index];
    control?.focus();
    if (!text || !(control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement)) continue;
    control.select();
    rewriteText(control, text);
  }
  input.remove();
}

let waiting: { input: HTMLInputElement; record?: string } | undefined;
const firstFields = new Map<string, HTMLInputElement>();

function arrive(): void {
  const field = waiting?.record && firstFields.get(waiting.record);
  if (!waiting || !field) return;
  const { input } = waiting;
  waiting = undefined;
  if (document.activeElement === input) {
    field.select();
    return passLetters(input, field);
  }
  // Don't take the focus from a field that the member has moved on to.
  if (input.value) typeInto(field, input.value.split("\t")[0]!);
  input.remove();
}

/**
 * For a button that adds a record whose fields come next: the record's first field gets the focus, and what is typed
 * until it is there.
 */
export function typeAhead(label: string) {
  waiting?.input.remove();
  const own: NonNullable<typeof waiting> = { input: catchLetters(label, document.body) };
  own.input.focus({ preventScroll: true });
  waiting = own;
  return {
    into: (record: string) => {
      own.record = record;
      // The field may be there before the answer that names its record.
      arrive();
    },
    /** The record isn't coming, or the member has left. */
    end: () => own.input.remove(),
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
