import type { BaseUIEvent } from "@base-ui/react/types";
import { withoutAccents } from "@velto/utils/search-text";
import type { KeyboardEvent } from "react";
import { isCharacter } from "../input/is-character";
import { lastTyped } from "../input/last-typed";

// The primitive finds entries by their first letters alone, and begins anew with each letter that doesn't fit: typing a
// last name would highlight a random member, and Enter would give them the loan. So each word of an entry counts, and
// Enter does nothing while no entry matches.

/** The list that is searched from an entry: the submenu that the pointer has opened beside it, else its own. */
function searchedFrom(entry: Element): Element | null {
  const beside = entry.getAttribute("aria-expanded") === "true" && entry.getAttribute("aria-controls");
  return (beside && document.getElementById(beside)) || entry.closest("[role=menu], [data-slot=select-popup]");
}

const ENTRY = "[role^=menuitem], [role=option]";

/** A letter typed again and again leads from entry to entry. */
const isRepeated = (typed: string): boolean => new Set(typed).size === 1;

/**
 * The entry with that code ("tx" is Texas), else those that begin so, else those with a word that does. Of a list's
 * entries that share such a word it means the one that is highlighted: "45", and "days" after a pause, isn't "15 Days".
 */
export function findEntries(from: Element, typed: string): HTMLElement[] {
  const entries = searchedFrom(from)?.querySelectorAll<HTMLElement>(`:is(${ENTRY}):not([data-disabled])`) ?? [];
  const named = [...entries].map((entry) => {
    const { textContent } = entry.querySelector("[data-slot=label]") ?? entry;
    return { entry, name: ` ${withoutAccents(textContent).toLowerCase()}` };
  });
  const text = ` ${withoutAccents(isRepeated(typed) ? typed[0]! : typed)}`;
  const hasWord = ({ name }: (typeof named)[number]) => name.includes(text);
  const fits = [
    ({ entry }: (typeof named)[number]) => entry.dataset.code === typed,
    ({ name }: (typeof named)[number]) => name.startsWith(text),
    hasWord,
  ].find((test) => named.some(test));
  const found = fits ? named.filter(fits).map(({ entry }) => entry) : [];
  const goesOn = typed.length > 1 && isRepeated(typed);
  const own = from.role === "option" && fits === hasWord && !goesOn && found.find((entry) => entry === from);
  return own ? [own] : found;
}

/** For the keys of a menu or select, and of the entries that open another menu. */
export function findTyped(event: BaseUIEvent<KeyboardEvent<HTMLElement>>): void {
  const { target } = event;
  const { sought: word } = lastTyped();
  // A submenu's keys pass through the menu around it.
  if (event.baseUIHandlerPrevented || !isCharacter(event) || !word || !(target instanceof HTMLElement)) return;
  event.preventBaseUIHandler();
  const found = findEntries(target, word);
  found[isRepeated(word) ? (found.indexOf(target) + 1) % found.length : 0]?.focus();
}

/** For Enter, before it reaches the entry that happens to be highlighted. */
export function refuseUnknown(event: KeyboardEvent<HTMLElement>): void {
  const entry = event.target as Element;
  const { sought: word, isQuick } = lastTyped();
  // A field in the menu has its own Enter.
  if (event.key !== "Enter" || !isQuick || !word || !entry.matches(ENTRY)) return;
  if (findEntries(entry, word).length > 0) return;
  event.preventDefault();
  event.stopPropagation();
}
