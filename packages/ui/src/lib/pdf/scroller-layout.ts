import type { PdfPageObject } from "@embedpdf/models";
import type { ScrollerLayout } from "@embedpdf/plugin-scroll";
import { getRotatedDimensions, getRotatedPageDimensions, normalizeRotation, type PageRotationDeltas } from "./rotation";

/** Pixels between pages, and between the pages and the viewport's edge. */
export const PAGE_GAP = 24;

type Turns = { basePageRotations: readonly number[]; pageRotationDeltas: PageRotationDeltas };

const effectiveRotation = ({ basePageRotations, pageRotationDeltas }: Turns, pageIndex: number) =>
  normalizeRotation((basePageRotations[pageIndex] ?? 0) + (pageRotationDeltas.get(pageIndex) ?? 0));

/**
 * The kit lays pages out as they are stored. This gives the rendered ones their turned sizes and moves the rest after
 * them. A first page that gets shorter keeps its middle where it was: there is nothing above to scroll to.
 */
export function applyPageRotationDeltasToScrollerLayout({
  layout,
  ...turns
}: Turns & { layout: ScrollerLayout }): ScrollerLayout {
  if (turns.pageRotationDeltas.size === 0) return layout;
  // The strategy's enumeration would bring the whole plugin with it.
  const isVertical = (layout.strategy as string) === "vertical";
  let offset = 0;
  let widest = 0;
  let startAdjustment = 0;

  const items = layout.items.map((item, index) => {
    const at = offset;
    const pageLayouts = item.pageLayouts.map((page) => {
      const turned = getRotatedPageDimensions(page, effectiveRotation(turns, page.pageIndex));
      const along = isVertical ? turned.height : turned.width;
      const before = isVertical ? page.rotatedHeight : page.rotatedWidth;
      if (layout.startSpacing === 0 && index === 0 && along < before) startAdjustment = (before - along) / 2;
      offset += along + layout.pageGap;
      widest = Math.max(widest, isVertical ? turned.width : turned.height);
      return { ...page, rotatedWidth: turned.width, rotatedHeight: turned.height, x: 0, y: 0 };
    });
    const [page] = pageLayouts;
    const size = { width: page?.rotatedWidth ?? item.width, height: page?.rotatedHeight ?? item.height };
    return { ...item, pageLayouts, ...size, offset: at, ...(isVertical ? { y: at } : { x: at }) };
  });
  if (items.length > 0) offset -= layout.pageGap;

  const startSpacing = layout.startSpacing + startAdjustment;
  const length = startSpacing + offset + layout.endSpacing;
  return {
    ...layout,
    items,
    startSpacing,
    totalWidth: isVertical ? widest : length,
    totalHeight: isVertical ? length : widest,
  };
}

/**
 * Two rulers along the column of pages at one zoom, in pixels from its top: where an edge lies in the kit's layout, and
 * where it is drawn with the member's turns. `edges` alternate between the tops and the bottoms of the pages.
 */
export type PageRulers = { stored: Ruler; drawn: Ruler; widest: number };
type Ruler = { edges: number[]; length: number };

function measure(heights: number[], first: number, zoom: number): Ruler {
  let top = first;
  const edges = heights.flatMap((height) => {
    const edge = top;
    top += height + PAGE_GAP;
    return [edge * zoom, (edge + height) * zoom];
  });
  return { edges, length: edges.at(-1) ?? 0 };
}

export function measurePages(pages: Pick<PdfPageObject, "size">[], turns: Turns, zoom: number): PageRulers {
  const stored = pages.map(({ size }, index) =>
    getRotatedDimensions({ ...size, rotation: turns.basePageRotations[index] ?? 0 }),
  );
  const drawn = pages.map(({ size }, index) =>
    getRotatedDimensions({ ...size, rotation: effectiveRotation(turns, index) }),
  );
  const shrunk = Math.max(0, ((stored[0]?.height ?? 0) - (drawn[0]?.height ?? 0)) / 2);
  const heights = (sizes: { height: number }[]) => sizes.map(({ height }) => height);
  return {
    stored: measure(heights(stored), 0, zoom),
    drawn: measure(heights(drawn), shrunk, zoom),
    widest: drawn.reduce((widest, { width }) => Math.max(widest, width), 0) * zoom,
  };
}

/**
 * Turned pages count outside the rendered window too. Otherwise everything below them would jump each time scrolling
 * brings one of them in or leaves it behind.
 */
export function spaceForTurnedPages(layout: ScrollerLayout, { drawn, widest }: PageRulers): ScrollerLayout {
  const first = layout.items[0]?.pageLayouts[0];
  const last = layout.items.at(-1)?.pageLayouts[0];
  if (!first || !last) return layout;
  const startSpacing = drawn.edges[2 * first.pageIndex] ?? layout.startSpacing;
  const end = drawn.edges[2 * last.pageIndex + 1] ?? drawn.length;
  const endSpacing = drawn.length - end;
  return { ...layout, startSpacing, endSpacing, totalWidth: widest, totalHeight: drawn.length };
}

/** The same place on another ruler. `from` and `to` lie at the same edges; between two edges everything is stretched. */
function transfer(offset: number, from: Ruler, to: Ruler): number {
  const starts = [-PAGE_GAP, ...from.edges, from.length + PAGE_GAP];
  const ends = [-PAGE_GAP, ...to.edges, to.length + PAGE_GAP];
  const next = starts.findIndex((edge) => edge > offset);
  if (next === 0) return offset;
  if (next < 0) return offset - from.length + to.length;
  const [a = 0, b = 0] = [starts[next - 1], starts[next]];
  const [c = 0, d = 0] = [ends[next - 1], ends[next]];
  return c + ((offset - a) / (b - a)) * (d - c);
}

/** Scroll offsets between what the kit reckons with and what the member sees. */
export const scrollOffsetAsStored = (scrollTop: number, { stored, drawn }: PageRulers) =>
  transfer(scrollTop - PAGE_GAP, drawn, stored) + PAGE_GAP;
export const scrollOffsetAsDrawn = (scrollTop: number, { stored, drawn }: PageRulers) =>
  transfer(scrollTop - PAGE_GAP, stored, drawn) + PAGE_GAP;

/** How far the middle of a page moved when pages were turned: scrolled by as much, it stays where it was read. */
export function middleShift(before: PageRulers, after: PageRulers, pageIndex: number): number {
  const middle = ({ drawn: { edges } }: PageRulers) =>
    ((edges[2 * pageIndex] ?? 0) + (edges[2 * pageIndex + 1] ?? 0)) / 2;
  return middle(after) - middle(before);
}
