import { useDeferredValue } from "react";

/** Fills the longest card. */
const DRAWN_AT_ONCE = 40;

/**
 * The entries of a menu that may have hundreds, such as a company's members. The first ones are there at once; the others
 * follow, so that a pointer on its way past the submenu isn't held up.
 */
export const useLongMenu = <Entry>(entries: readonly Entry[]): readonly Entry[] =>
  useDeferredValue(entries, entries.slice(0, DRAWN_AT_ONCE));
