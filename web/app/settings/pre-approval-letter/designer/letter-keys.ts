/** Elements in which Delete and Backspace don't remove the selected block. */
const NOT_THE_SHEET = [
  "input",
  "textarea",
  "select",
  '[contenteditable="true"]',
  '[role="textbox"]:not([contenteditable="false"])',
  '[role="combobox"]',
  '[role="listbox"]',
  '[role="dialog"]',
].join(",");

/** Controls with an undo of their own. */
const OWN_UNDO = 'input, textarea, [role="combobox"]';

type KeyPress = Pick<KeyboardEvent, "altKey" | "ctrlKey" | "key" | "metaKey" | "repeat" | "shiftKey">;

/** Whether a key removes the selected block. A held key removes one block, not the whole letter. */
export function shouldDeleteLetterBlock(event: KeyPress, target: Element, editing: boolean): boolean {
  if (editing || event.repeat || event.metaKey || event.ctrlKey || event.altKey) return false;
  return (event.key === "Delete" || event.key === "Backspace") && !target.closest(NOT_THE_SHEET);
}

/** Compares the character, not the key's position, so that it works with all keyboard layouts. */
export function historyStep(event: KeyPress, target: Element): "undo" | "redo" | undefined {
  if (!(event.metaKey || event.ctrlKey) || event.altKey || target.closest(OWN_UNDO)) return undefined;
  const key = event.key.toLowerCase();
  if (key === "z") return event.shiftKey ? "redo" : "undo";
  return key === "y" && !event.shiftKey ? "redo" : undefined;
}

/**
 * The page builder listens for these keys in the whole window and in the sheet's frame, whichever element has the
 * focus.
 */
export const isPageBuilderKey = ({ key, metaKey, ctrlKey }: KeyPress): boolean =>
  key === "Delete" || key === "Backspace" || ((metaKey || ctrlKey) && /^[iyz]$/i.test(key));
