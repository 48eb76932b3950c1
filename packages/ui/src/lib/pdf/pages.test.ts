import type { ScrollerLayout } from "@embedpdf/plugin-scroll";
import { expect, test } from "vitest";
import { getPdfDownloadFileName, getRotatedPdfDownloadFileName } from "./file-names";
import { selectPage } from "./page-selection";
import { turnPages, turnShare } from "./rotation";
import {
  applyPageRotationDeltasToScrollerLayout,
  measurePages,
  middleShift,
  scrollOffsetAsDrawn,
  scrollOffsetAsStored,
  spaceForTurnedPages,
} from "./scroller-layout";
import { buildThumbnailLayout, getVisibleThumbnailItems, scrollTopForThumbnail } from "./thumbnails";
import { nextZoom, previousZoom } from "./zoom";

const LETTER = { width: 612, height: 792 };
const letters = (count: number) => Array.from({ length: count }, () => ({ size: LETTER, rotation: 0 }));
const upright = (count: number) => Array.from({ length: count }, () => 0);

/** What the kit says of some pages of a document at 100 %, all stored upright. */
function rendered(first: number, last: number, count: number): ScrollerLayout {
  const item = (index: number) => {
    const { width, height } = LETTER;
    const page = { pageNumber: index + 1, pageIndex: index, x: 0, y: 0, width, height, elevated: false };
    const at = { x: 0, y: index * 816, offset: index * 816, width, height };
    const pageLayouts = [{ ...page, rotatedWidth: width, rotatedHeight: height }];
    return { id: String(index), index, ...at, pageNumbers: [index + 1], pageLayouts };
  };
  return {
    strategy: "vertical" as ScrollerLayout["strategy"],
    pageGap: 24,
    startSpacing: first * 816,
    endSpacing: (count - 1 - last) * 816,
    totalWidth: 612,
    totalHeight: count * 816 - 24,
    items: Array.from({ length: last - first + 1 }, (_, step) => item(first + step)),
  };
}

test("a turned first page keeps its middle, and the next one follows it", () => {
  const layout = rendered(0, 1, 2);
  const turned = applyPageRotationDeltasToScrollerLayout({
    basePageRotations: upright(2),
    layout,
    pageRotationDeltas: new Map([[0, 1]]),
  });
  expect(turned).toMatchObject({ startSpacing: 90, totalHeight: 1518, totalWidth: 792 });
  expect(turned.items.map(({ offset, width, height }) => [offset, width, height])).toEqual([
    [0, 792, 612],
    [636, 612, 792],
  ]);
  const untouched = { basePageRotations: upright(2), layout, pageRotationDeltas: new Map() };
  expect(applyPageRotationDeltasToScrollerLayout(untouched)).toBe(layout);
});

test("pages lie in the same place whichever of them are rendered", () => {
  const turns = {
    basePageRotations: upright(9),
    pageRotationDeltas: new Map([
      [0, 3],
      [2, 1],
      [7, 1],
    ]),
  };
  const rulers = measurePages(letters(9), turns, 1);
  const tops = (first: number, last: number) => {
    const layout = applyPageRotationDeltasToScrollerLayout({ layout: rendered(first, last, 9), ...turns });
    const { items, startSpacing, endSpacing, totalHeight } = spaceForTurnedPages(layout, rulers);
    const end = items.at(-1);
    expect(startSpacing + (end?.offset ?? 0) + (end?.height ?? 0) + endSpacing).toBe(totalHeight);
    return Object.fromEntries(items.map((item) => [item.index, startSpacing + item.offset]));
  };
  const all = tops(0, 8);
  for (const [first, last] of [
    [0, 3],
    [1, 5],
    [3, 6],
    [5, 8],
  ] as const)
    expect(all).toMatchObject(tops(first, last));
});

test("scroll offsets go over to the kit's layout and back, and a page's top stays its top", () => {
  const turns = {
    basePageRotations: [0, 1, 0, 0],
    pageRotationDeltas: new Map([
      [0, 1],
      [1, 1],
      [3, 2],
    ]),
  };
  const rulers = measurePages(letters(4), turns, 1.5);
  for (let offset = 0; offset < 5000; offset += 37)
    expect(scrollOffsetAsDrawn(scrollOffsetAsStored(offset, rulers), rulers)).toBeCloseTo(offset);
  // Above the third: a page that became lower and kept its middle, and one that became higher.
  expect(scrollOffsetAsDrawn(24 + 1.5 * (792 + 24 + 612 + 24), rulers)).toBe(24 + 1.5 * (90 + 612 + 24 + 792 + 24));
});

test("what is read stays in place: all that changed above it, and half of its own change", () => {
  const measure = (deltas: [number, number][]) =>
    measurePages(letters(4), { basePageRotations: upright(4), pageRotationDeltas: new Map(deltas) }, 1);
  const both = measure([
    [1, 1],
    [2, 1],
  ]);
  expect(middleShift(measure([]), both, 2)).toBe(-180 - 90);
});

test("turns add up, and a page turned all the way round is as it was", () => {
  let turns = turnPages(new Map(), [0, 2], -1);
  expect([...turns]).toEqual([
    [0, 3],
    [2, 3],
  ]);
  turns = turnPages(turns, [2], 1);
  expect([...turns]).toEqual([[0, 3]]);
  // The top left corner moves clockwise round the page.
  expect([1, 2, 3, 4].map((turn) => turnShare({ x: 0, y: 0 }, turn))).toEqual([
    { x: 1, y: 0 },
    { x: 1, y: 1 },
    { x: 0, y: 1 },
    { x: 0, y: 0 },
  ]);
});

test.each([
  { mode: "replace", active: 0, pages: [4], anchor: 4 },
  { mode: "toggle", active: 0, pages: [1, 4], anchor: 4 },
  { mode: "range", active: 0, pages: [1, 2, 3, 4], anchor: 1 },
] as const)("choosing page 5 after page 2 with $mode", ({ mode, active, pages, anchor }) => {
  expect(selectPage({ pages: new Set([1]), anchor: 1 }, 4, mode, active)).toEqual({ pages: new Set(pages), anchor });
});

test("thumbnails: their places, those that exist, and how the list follows", () => {
  const layout = (count: number, deltas: [number, number][] = []) =>
    buildThumbnailLayout({
      basePageRotations: upright(count),
      pageRotationDeltas: new Map(deltas),
      pdfDocument: { pages: letters(count) },
    });
  expect(layout(2)).toMatchObject({ items: [{ top: 16, width: 92, height: 119 }, { top: 187 }], totalHeight: 362 });
  expect(layout(3, [[1, 1]])).toMatchObject({ items: [{ top: 16 }, { top: 187 }, { top: 310 }], totalHeight: 485 });
  expect(layout(0)).toEqual({ items: [], totalHeight: 32 });

  const items = layout(100)?.items ?? [];
  const visible = (scrollTop: number, clientHeight: number) =>
    getVisibleThumbnailItems({ buffer: 3, clientHeight, items, scrollTop }).map(({ pageIndex }) => pageIndex);
  expect(visible(0, 0)).toEqual([0, 1, 2, 3, 4, 5]);
  expect(visible(1026, 342)).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10]);
  expect(visible(99_999, 342)).toEqual([96, 97, 98, 99]);

  const tenth = items[9] as (typeof items)[number];
  expect(scrollTopForThumbnail(tenth, { scrollTop: 1400, clientHeight: 500 })).toBeUndefined();
  const top = scrollTopForThumbnail(tenth, { scrollTop: 0, clientHeight: 500 });
  expect(scrollTopForThumbnail(tenth, { scrollTop: top ?? 0, clientHeight: 500 })).toBeUndefined();
});

test.each([
  ["a given name", " Report ", "blob:x", "Report.pdf"],
  ["its own ending", "Report.PDF", "blob:x", "Report.PDF"],
  ["the address", undefined, "https://x.example/files/Loan%20Estimate?key=a/b", "Loan Estimate.pdf"],
  ["a folder", undefined, "https://x.example/files/", "document.pdf"],
  ["a broken escape", "", "https://x.example/50%.pdf", "50%.pdf"],
])("downloads are named after %s", (_, fileName, src, expected) => {
  expect(getPdfDownloadFileName(fileName, src)).toBe(expected);
});

test("turned copies say so in their name", () => {
  expect(getRotatedPdfDownloadFileName("Report.PDF")).toBe("Report-rotated.pdf");
});

test.each([
  [1.1, 1, 1.25],
  [0.05, 0.1, 0.1],
  [2, 1.5, 2],
])("from %s the zoom steps to %s or %s", (level, out, closer) => {
  expect([previousZoom(level), nextZoom(level)]).toEqual([out, closer]);
});
