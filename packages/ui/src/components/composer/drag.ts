import type { DragEvent } from "react";
import type { ComposerEngine } from "./engine";
import { insertPlainText, selectionIn, tokenAround } from "./field";

/** The field out of which text is being dragged. */
let source: HTMLElement | undefined;

/** Tokens leave as their text, whatever they are drawn as. */
export function startDrag(engine: ComposerEngine, event: DragEvent<HTMLElement>): void {
  const text = engine.selectedText();
  if (text === undefined) return;
  event.dataTransfer.clearData();
  event.dataTransfer.setData("text/plain", text);
  source = event.currentTarget;
  window.addEventListener("dragend", () => (source = undefined), { once: true });
}

/** Where the pointer is, behind a token that lies there. It moves with the text around it. */
function rangeAt(field: HTMLElement, { clientX, clientY }: DragEvent): Range | undefined {
  const place = document.caretPositionFromPoint(clientX, clientY);
  if (!place || !field.contains(place.offsetNode)) return;
  const token = tokenAround(place.offsetNode, field);
  const range = document.createRange();
  if (token) range.setStartAfter(token);
  else range.setStart(place.offsetNode, place.offset);
  range.collapse(true);
  return range;
}

export function dropText(engine: ComposerEngine, event: DragEvent<HTMLElement>): void {
  if (event.defaultPrevented) return;
  event.preventDefault();
  const field = event.currentTarget;
  const text = event.dataTransfer.getData("text/plain");
  const target = rangeAt(field, event);
  if (!text || !target) return;
  const moves = source === field && !event.ctrlKey && !event.altKey;
  const dragged = moves ? selectionIn(field)?.getRangeAt(0) : undefined;
  if (dragged?.isPointInRange(target.startContainer, target.startOffset)) return;
  engine.edit("drop", () => {
    dragged?.deleteContents();
    field.focus({ preventScroll: true });
    document.getSelection()?.collapse(target.startContainer, target.startOffset);
    insertPlainText(field, text);
  });
}
