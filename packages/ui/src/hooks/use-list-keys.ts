import { type FocusEvent, type KeyboardEvent, useRef } from "react";
import { CONTROLS } from "../lib/focus/controls";

/** Where the arrows mean the text or the choice. */
const OWN_ARROWS =
  "input:not([type=checkbox]), textarea, select, [role=combobox], [role=slider], [contenteditable=true]";

const stopsOf = (row: Element | undefined): HTMLElement[] => [
  ...(row?.matches(CONTROLS) ? [row as HTMLElement] : []),
  ...(row?.querySelectorAll<HTMLElement>(CONTROLS) ?? []),
];

/** Moves the focus to the list's edge, from where the Tab key goes on by itself. */
function leave(list: Element, isBackwards: boolean): void {
  const edge = document.createElement("span");
  edge.tabIndex = -1;
  edge.addEventListener("blur", () => edge.remove());
  if (isBackwards) list.before(edge);
  else list.after(edge);
  edge.focus({ preventScroll: true });
}

/** The row to the right or left, where rows stand side by side. */
function beside(row: Element, all: Element[], step: number, list: Element): Element | undefined {
  const { display, flexDirection } = getComputedStyle(list);
  if (display !== "flex" || !flexDirection.startsWith("row")) return undefined;
  return all[all.indexOf(row) + (flexDirection === "row" ? step : -step)];
}

/** From a control to the same one of the next row, or to the next one of its row. */
function move(key: string, from: Element, list: Element, rows: string): HTMLElement | undefined {
  const row = from.closest(rows);
  if (!row) return undefined;
  const stops = stopsOf(row);
  const place = stops.indexOf(from as HTMLElement);
  const all = [...list.querySelectorAll(rows)];
  if (key === "ArrowLeft" || key === "ArrowRight") {
    const step = key === "ArrowRight" ? 1 : -1;
    return stops[place + step] ?? stopsOf(beside(row, all, step, list)).at(step === 1 ? 0 : -1);
  }
  const others = key === "ArrowDown" ? all.slice(all.indexOf(row) + 1) : all.slice(0, all.indexOf(row)).reverse();
  // From one box to the next, past headings that have none.
  return others.map(stopsOf).find(({ length }) => length > place)?.[place];
}

/**
 * Makes a list one stop of the Tab key, with arrows inside: the next Tab leads to what belongs to the list, such as the
 * form of the current row, not through hundreds of rows. `rows` selects them. For the element around the rows.
 */
export function useListKeys(rows: string) {
  /** The control that had the focus last. */
  const last = useRef<HTMLElement>(null);
  return {
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      const { currentTarget: list, key } = event;
      const target = event.target as HTMLElement;
      // The popup of a cell sends its events here, but floats elsewhere.
      if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey || !list.contains(target)) return;
      if (key === "Tab") return leave(list, event.shiftKey);
      if (!key.startsWith("Arrow") || target.matches(OWN_ARROWS)) return;
      const next = move(key, target, list, rows);
      if (!next) return;
      event.preventDefault();
      next.focus();
    },
    onFocus: ({ currentTarget: list, target, relatedTarget }: FocusEvent<HTMLElement>) => {
      if (!list.contains(target)) return;
      const isArrival = relatedTarget instanceof Element && !list.contains(relatedTarget);
      const known = list.contains(last.current) ? last.current : null;
      const own = target.closest(rows);
      const open = ":is([aria-current=true], [aria-current=page], [data-active=true])";
      const row = list.querySelector(`:is(${rows}):is(${open}, :has(> ${open}))`) ?? own;
      last.current = target;
      // The focus goes back to the row that had it last, or to the row that is open beside the list.
      if (isArrival && target.matches(":focus-visible")) (known ?? (row && stopsOf(row)[0]))?.focus();
    },
  };
}
