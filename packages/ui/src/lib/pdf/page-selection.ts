export type PageSelectionMode = "replace" | "toggle" | "range";

/** Chosen pages, and the one that a range starts from. */
export type PageSelection = { pages: ReadonlySet<number>; anchor: number | null };

/** Every index from the smaller to the larger, both included. */
export function getPageIndexRange(from: number, to: number): Set<number> {
  const first = Math.min(from, to);
  return new Set(Array.from({ length: Math.abs(to - from) + 1 }, (_, step) => first + step));
}

export const arePageIndexSetsEqual = (one: ReadonlySet<number>, other: ReadonlySet<number>) =>
  one.size === other.size && [...one].every((index) => other.has(index));

/** The selection after a page was chosen in the thumbnails. */
export function selectPage(
  { pages, anchor }: PageSelection,
  pageIndex: number,
  mode: PageSelectionMode,
  activePageIndex: number,
): PageSelection {
  if (mode === "range") {
    const start = anchor ?? (activePageIndex >= 0 ? activePageIndex : pageIndex);
    return { pages: getPageIndexRange(start, pageIndex), anchor };
  }
  if (mode !== "toggle") return { pages: new Set([pageIndex]), anchor: pageIndex };
  const toggled = new Set(pages);
  if (!toggled.delete(pageIndex)) toggled.add(pageIndex);
  return { pages: toggled, anchor: pageIndex };
}
