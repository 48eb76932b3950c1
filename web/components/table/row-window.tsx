"use no memo";

import {
  observeElementOffset,
  type Range,
  useVirtualizer,
  type Virtualizer,
  type VirtualItem,
} from "@tanstack/react-virtual";
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from "react";

/** Least height of a row; drawn rows are measured. */
const ROW_HEIGHT = 40;
const OVERSCAN = 8;

const scrollsDown = (element: Element) =>
  /auto|scroll/.test(getComputedStyle(element).overflowY) && element.scrollHeight > element.clientHeight + 1;

function findScroller(element: Element): Element {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (scrollsDown(parent)) return parent;
  }
  return document.documentElement;
}

/** Distance from the upper edge of what shows of the scroller. */
const topWithin = (scroller: Element, element: Element): number =>
  element.getBoundingClientRect().top -
  (scroller === document.documentElement ? 0 : scroller.getBoundingClientRect().top);

/** Rows that must stay although they are out of view: with the focus inside, or with a popup open. */
function keptIndexes(body: HTMLElement | null): number[] {
  if (!body) return [];
  const focused = body.contains(document.activeElement) ? [document.activeElement!] : [];
  return [...focused, ...body.querySelectorAll("[data-popup-open]")].flatMap((element) => {
    const index = element.closest<HTMLElement>("[data-index]")?.dataset.index;
    return index === undefined ? [] : Number(index);
  });
}

/** Read when the browser reports it: asking for a height would make it lay out the page once more for each row. */
function reportedHeight(row: Element, entry: ResizeObserverEntry | undefined, rows: Virtualizer<Element, Element>) {
  const height = entry?.borderBoxSize[0]?.blockSize;
  return height
    ? Math.round(height)
    : (rows.itemSizeCache.get(rows.options.getItemKey(rows.indexFromElement(row))) ?? ROW_HEIGHT);
}

function withKept({ startIndex, endIndex, overscan, count }: Range, kept: number[]): number[] {
  const first = Math.max(0, startIndex - overscan);
  const last = Math.min(count - 1, endIndex + overscan);
  const shown = Array.from({ length: last - first + 1 }, (_, offset) => first + offset);
  const others = new Set(kept.filter((index) => index < count && (index < first || index > last)));
  return others.size ? [...shown, ...others].toSorted((a, b) => a - b) : shown;
}

export type WindowedRowProps = {
  ref: (element: Element | null) => void;
  "data-index": number;
  "aria-rowindex": number;
};

type RowWindowProps<Item> = {
  rows: readonly Item[];
  /** Changes when the member sorts or filters; the rows then begin at the top again. */
  view: string;
  children: (row: Item, props: WindowedRowProps) => ReactNode;
};

/** Draws the rows in view, whatever scrolls them, and leaves the room of the others. */
export function RowWindow<Item extends { id: string }>({ rows, view, children }: RowWindowProps<Item>) {
  const startRef = useRef<HTMLDivElement>(null);
  const [scroller, setScroller] = useState<Element | null>(null);
  const [margin, setMargin] = useState(0);
  // Another function would make it lay out all rows anew.
  const getItemKey = useCallback((index: number) => rows[index]?.id ?? index, [rows]);
  const virtualizer = useVirtualizer({
    count: rows.length,
    estimateSize: () => ROW_HEIGHT,
    overscan: OVERSCAN,
    getItemKey,
    measureElement: reportedHeight,
    getScrollElement: () => scroller,
    initialRect: { width: 0, height: window.innerHeight },
    observeElementOffset: (instance, report) => {
      if (instance.scrollElement !== document.documentElement) return observeElementOffset(instance, report);
      // The page reports its scrolling at the document, not at its element.
      const handle = () => report(document.documentElement.scrollTop, false);
      document.addEventListener("scroll", handle, { passive: true });
      return () => document.removeEventListener("scroll", handle);
    },
    scrollMargin: margin,
    rangeExtractor: (range) => withKept(range, keptIndexes(startRef.current?.parentElement ?? null)),
  });

  // What stands above the rows may grow or go at any time. While the page scrolls its layout is at hand anyway.
  useLayoutEffect(() => {
    const start = startRef.current;
    if (!start) return;
    const found = findScroller(start);
    const measure = () => setMargin(Math.round(topWithin(found, start) + found.scrollTop));
    setScroller(found);
    measure();
    const target = found === document.documentElement ? document : found;
    target.addEventListener("scroll", measure, { passive: true });
    return () => target.removeEventListener("scroll", measure);
  }, [rows, view]);
  const drawnView = useRef(view);
  useLayoutEffect(() => {
    if (drawnView.current === view || !scroller || !startRef.current) return;
    drawnView.current = view;
    const headHeight = startRef.current.parentElement?.previousElementSibling?.getBoundingClientRect().height ?? 0;
    scroller.scrollBy(0, Math.min(0, topWithin(scroller, startRef.current) - headHeight));
  }, [view, scroller]);

  const items = virtualizer.getVirtualItems();
  return (
    <>
      <div ref={startRef} className="col-span-full" style={{ height: (items[0]?.start ?? margin) - margin }} />
      {items.map((item, position) => (
        // Bare boxes: the style sheet has rules for what follows an element of the kit, so that a row put between others
        // would make the browser style them all again.
        <div key={item.key} data-slot="row-box" style={{ display: "contents" }}>
          <Gap before={item} after={items[position - 1]} />
          {children(rows[item.index]!, {
            ref: virtualizer.measureElement,
            "data-index": item.index,
            "aria-rowindex": item.index + 2,
          })}
        </div>
      ))}
      <div
        className="col-span-full"
        style={{ height: virtualizer.getTotalSize() - (items.at(-1)?.end ?? margin) + margin }}
      />
    </>
  );
}

function Gap({ before, after }: { before: VirtualItem; after: VirtualItem | undefined }) {
  if (!after || before.index === after.index + 1) return null;
  return <div className="col-span-full" style={{ height: before.start - after.end }} />;
}
