import type { KeyboardEvent } from "react";
import { isCharacter } from "./is-character";

/** Letters that follow each other within this time are a word. */
const PAUSE = 500;

let last = -Infinity;

/**
 * For keys in menus and lists, before they reach an entry. A blank right after a letter belongs to a typed name, also where
 * no entry is called so: it must not run the one that happens to be highlighted.
 */
export function keepTypedBlank(event: KeyboardEvent): void {
  const { key, target, timeStamp } = event;
  if (key === "Shift" || !(target instanceof Element) || !target.matches("[role^=menuitem], [role=option]")) return;
  const isOfWord = timeStamp - last < PAUSE;
  if (key === " " && isOfWord) event.preventDefault();
  last = isCharacter(event) && (key !== " " || isOfWord) ? timeStamp : -Infinity;
}
