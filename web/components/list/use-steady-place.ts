"use no memo"; // The virtualizer keeps its state outside React: see use-virtual-lines.

import type { VirtualItem, Virtualizer } from "@tanstack/react-virtual";
import { useLayoutEffect, useReducer, useRef } from "react";
import { steadyLine } from "./steady-line";

type Lines = Virtualizer<Element, Element>;

interface SteadyPlaceOptions {
  virtualizer: Lines;
  /** The lines rendered this time. */
  drawn: readonly VirtualItem[];
  /** Distance from the top of the scrolled content to the first line. */
  margin: number;
  lines: readonly unknown[];
  /** When it changes, the list begins at its top. */
  view: string | undefined;
}

/**
 * Keeps the visible lines in place when others are added or removed above them. Returns a function that keeps one
 * chosen line in place during the next change.
 */
export function useSteadyPlace({ virtualizer, drawn, margin, lines, view }: SteadyPlaceOptions) {
  const last = useRef<Pick<SteadyPlaceOptions, "drawn" | "lines" | "view">>({ drawn: [], lines, view });
  const held = useRef<VirtualItem["key"]>(undefined);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);

  useLayoutEffect(() => {
    const before = last.current;
    // Copied, because the virtualizer reuses its measurements.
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
    // A sticky heading's own position lies above the visible area.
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

/** Reported by hand: the browser's scroll event comes after this frame, which would show empty space. */
function scrollTo(lines: Lines, offset: number): void {
  lines.scrollElement!.scrollTop = offset;
  lines.scrollOffset = lines.scrollElement!.scrollTop;
}
