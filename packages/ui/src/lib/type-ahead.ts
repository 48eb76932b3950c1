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

const nextFrame = () => new Promise(requestAnimationFrame);

const press = (control: Element, key: string) =>
  control.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));

/** A picker opens its search by the first letter, and takes the match when it is left. */
async function search(trigger: HTMLElement, text: string, isLeft: boolean): Promise<void> {
  press(trigger, text[0]!);
  for (let left = 10; left > 0 && document.activeElement === trigger; left--) await nextFrame();
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement)) return;
  rewriteText(field, text);
  if (!isLeft) return;
  await nextFrame();
  await nextFrame();
  press(field, "Tab");
}

async function typeInto(control: HTMLElement, text: string, isLeft: boolean): Promise<void> {
  if (control instanceof HTMLInputElement && control.type === "date") {
    // Its parts can't be written one by one.
    const clipboardData = new DataTransfer();
    clipboardData.setData("text", text);
    control.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  } else if (control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement) {
    control.select();
    rewriteText(control, text);
  } else if (control.dataset["slot"] === "combobox-trigger") await search(control, text, isLeft);
  // Other buttons would hand the letters on to the keys of the page.
  else if (control.role === "combobox") for (const key of text) press(control, key);
}

/** Types what was caught into a control and, for each Tab, into those after it. */
export async function passLetters(input: HTMLInputElement, first: HTMLElement): Promise<void> {
  const texts = input.value.split("\t");
  const controls = [...document.querySelectorAll<HTMLElement>(CONTROLS)];
  const place = controls.indexOf(first);
  for (const [index, text] of texts.entries()) {
    const control = controls[place + index];
    control?.focus();
    if (index === 0) input.remove();
    if (text && control) await typeInto(control, text, index < texts.length - 1);
  }
}

const valueOf = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!;

/** Puts what was caught into the same fields, and leaves the focus to whoever has gone elsewhere. */
function writeAside(text: string, first: HTMLElement): void {
  const controls = [...document.querySelectorAll<HTMLElement>(CONTROLS)];
  const place = controls.indexOf(first);
  for (const [index, part] of text.split("\t").entries()) {
    const control = controls[place + index];
    if (!part || !(control instanceof HTMLInputElement) || control.type === "date") continue;
    // The page hears of it as of anything typed, and that the field was left.
    valueOf.set!.call(control, part);
    control.dispatchEvent(new Event("input", { bubbles: true }));
    control.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  }
}

interface Waiting {
  input: HTMLInputElement;
  /** What has been added, once the backend has named it. */
  record?: string;
  /** What was typed until the focus went elsewhere. */
  left?: string;
}

let waiting: Waiting | undefined;
const firstFields = new Map<string, HTMLInputElement>();
/** By record, while its first field isn't there yet. */
const leftTexts = new Map<string, string>();

/** Who goes elsewhere types there, and finds here what was typed before. */
function leave(): void {
  const ended = waiting;
  waiting = undefined;
  if (!ended) return;
  ended.left = ended.input.value;
  ended.input.remove();
  if (ended.record) deliver(ended.record, ended.left);
}

function deliver(record: string, text: string): void {
  const field = firstFields.get(record);
  if (text && field) writeAside(text, field);
  else if (text) leftTexts.set(record, text);
}

function arrive(): void {
  const field = waiting?.record && firstFields.get(waiting.record);
  if (!waiting || !field) return;
  const { input } = waiting;
  waiting = undefined;
  field.select();
  void passLetters(input, field);
}

/** For whoever adds a record that is typed into next: its first field gets the focus, and what is typed meanwhile. */
export function typeAhead(label: string) {
  leave();
  const own: Waiting = { input: catchLetters(label, document.body) };
  own.input.focus({ preventScroll: true });
  own.input.addEventListener("blur", () => {
    // Another window has the focus for a while, and this one still keeps it here.
    const isAway = document.activeElement === own.input;
    if (waiting === own && !isAway) leave();
  });
  waiting = own;
  return {
    into: (record: string) => {
      own.record = record;
      if (own.left !== undefined) return deliver(record, own.left);
      // It may be there before the answer that names it.
      arrive();
    },
    /** The record isn't coming, or nobody goes there now. */
    end: () => {
      if (waiting === own) leave();
    },
  };
}

/** For the first field of a record that members add. */
export function useFirstField(record: string): RefObject<HTMLInputElement | null> {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (field.current) firstFields.set(record, field.current);
    const left = leftTexts.get(record);
    leftTexts.delete(record);
    if (left) deliver(record, left);
    arrive();
    return () => void firstFields.delete(record);
  }, [record]);
  return field;
}
