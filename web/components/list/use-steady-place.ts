"use no memo"; // As in use-virtual-lines.

import type { VirtualItem, Virtualizer } from "@tanstack/react-virtual";
import { useLayoutEffect, useReducer, useRef } from "react";
import { steadyLine } from "./steady-line";

type Lines = Virtualizer<Element, Element>;

interface SteadyPlaceOptions {
  virtualizer: Lines;
  /** Lines in the page, as this drawing has them. */
  drawn: readonly VirtualItem[];
  /** Where the first line begins in what is scrolled. */
  margin: number;
  lines: readonly unknown[];
  /** Another one begins at its top. */
  view: string | undefined;
}

/**
 * Scrolls with the lines in view when others come or go above them. Gives a way to hold a certain line where it is seen,
 * whatever the next change does around it.
 */
export function useSteadyPlace({ virtualizer, drawn, margin, lines, view }: SteadyPlaceOptions) {
  const last = useRef<Pick<SteadyPlaceOptions, "drawn" | "lines" | "view">>({ drawn: [], lines, view });
  const held = useRef<VirtualItem["key"]>(undefined);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);

  useLayoutEffect(() => {
    const before = last.current;
    // Copied: the virtualizer uses its measurements again.
    last.current = { drawn: drawn.map((item) => ({ ...item })), lines, view };
    const { scrollElement, scrollOffset } = virtualizer;
    if (before.lines === lines || before.view !== view || !scrollElement || scrollOffset === null) return;
    const isHeld = held.current !== undefined;
    if (scrollOffset <= margin && !isHeld) return;

    const placeOf = new Map(lines.map((_, index) => [virtualizer.options.getItemKey(index), index]));
    const steady = isHeld
      ? before.drawn.findIndex(({ key }) => key === held.current)
      : steadyLine(
          before.drawn.map(({ key }) => placeOf.get(key)),
          before.drawn.findIndex(({ end }) => end > scrollOffset),
        );
    held.current = undefined;
    const line = steady === undefined ? undefined : before.drawn[steady];
    const place = line && placeOf.get(line.key);
    if (!line || place === undefined) return;
    // A heading that sticks to the upper edge begins above it.
    const seenAt = isHeld ? Math.max(0, line.start - scrollOffset) : line.start - scrollOffset;
    const offset = Math.max(0, virtualizer.measurementsCache[place]!.start - seenAt);
    if (Math.abs(offset - scrollOffset) < 1) return;
    scrollTo(virtualizer, offset);
    drawAgain();
  });
  return (key: VirtualItem["key"] | undefined) => {
    held.current = key;
  };
}

/** The browser reports it too late for this frame, which would show the room of lines that aren't drawn. */
function scrollTo(lines: Lines, offset: number): void {
  lines.scrollElement!.scrollTop = offset;
  lines.scrollOffset = lines.scrollElement!.scrollTop;
}
