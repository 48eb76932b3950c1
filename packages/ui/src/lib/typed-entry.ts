import { withoutAccents } from "@velto/utils/search-text";
import type { KeyboardEvent } from "react";
import { isCharacter } from "./is-character";

/** As long as the primitive goes on with a word. */
const PAUSE = 750;

const NONE = { text: "", at: -Infinity, menu: null as Element | null, isOwn: false, isLost: false };

let typed = NONE;

const nameOf = (entry: Element) => ` ${(entry.querySelector("[data-slot=label]") ?? entry).textContent.toLowerCase()}`;

/** The menu that is searched from an entry: the one that the pointer has opened beside it, else its own. */
function searchedFrom(entry: Element): Element | null {
  const beside = entry.getAttribute("aria-expanded") === "true" && entry.getAttribute("aria-controls");
  return (beside && document.getElementById(beside)) || entry.closest("[role=menu]");
}

/**
 * For keys in menus, before they reach an entry. The primitive finds entries by their first letters alone, and begins anew with
 * each letter that doesn't fit: whoever types a last name ends at anybody, and gives them the loan by Enter. So the words of an
 * entry count too, and what no entry is called runs none.
 */
export function findTypedEntry(event: KeyboardEvent): void {
  const { key, target, timeStamp } = event;
  // A submenu's keys pass through the menu around it.
  if (timeStamp === typed.at || key === "Shift") return;
  const menu = target instanceof Element && target.matches("[role^=menuitem], [role=menu]") ? target : null;
  const popup = menu && searchedFrom(menu);
  const isOfWord = popup !== null && popup === typed.menu && timeStamp - typed.at < PAUSE;
  const isRefused = key === "Enter" && isOfWord && typed.isLost;
  if (isRefused) {
    event.preventDefault();
    event.stopPropagation();
  }
  if (!popup || !isCharacter(event) || (key === " " && !isOfWord)) {
    typed = NONE;
    return;
  }
  const text = (isOfWord ? typed.text : "") + key.toLowerCase();
  const entries = [...popup.querySelectorAll<HTMLElement>("[role^=menuitem]:not([data-disabled])")];
  const beginning = entries.find((entry) => nameOf(entry).startsWith(` ${text}`));
  const isRepeated = new Set(text).size === 1;
  const isOwn = isOfWord && (typed.isOwn || (!beginning && !isRepeated));
  const plain = withoutAccents(text);
  const named = (test: (name: string) => boolean) => entries.find((entry) => test(withoutAccents(nameOf(entry))));
  const found =
    beginning ?? named((name) => name.startsWith(` ${plain}`)) ?? named((name) => name.includes(` ${plain}`));
  typed = { text, at: timeStamp, menu: popup, isOwn, isLost: isOwn && !found };
  if (!isOwn) return;
  event.preventDefault();
  event.stopPropagation();
  found?.focus();
}
