import type { KeyboardEvent } from "react";
import { CONTROLS } from "./controls";
import { isCharacter } from "./is-character";

/**
 * For the keys of a button inside a field's frame. The Tab key stops there first, and whoever goes on typing means the
 * field after it.
 */
export function typeIntoNext(event: KeyboardEvent): void {
  const { target, key } = event;
  if (!isCharacter(event) || key === " " || !(target instanceof HTMLButtonElement)) return;
  const controls = [...document.querySelectorAll<HTMLElement>(CONTROLS)];
  // Further buttons between them, such as "Retry" beside a heading, don't take letters either.
  const next = controls.slice(controls.indexOf(target) + 1).find((control) => !control.matches("button:not([role])"));
  const isText = next instanceof HTMLInputElement || next instanceof HTMLTextAreaElement;
  if (!next || (!isText && next.role !== "combobox") || next.matches("[type=checkbox], [type=radio]")) return;
  // Here it would be a key of the page.
  event.stopPropagation();
  next.focus();
  // The letter itself arrives there, too; a picker begins its search by the key.
  if (isText) next.select();
  else next.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
}
