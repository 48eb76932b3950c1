import type { PdfDocumentObject, PdfPageObject } from "@embedpdf/models";
import { getRotatedDimensions, normalizeRotation, type PageRotationDeltas } from "./rotation";

/** The narrowest viewer in which the thumbnails have a column of their own. */
export const INLINE_THUMBNAIL_SIDEBAR_MIN_WIDTH = 768;

export const THUMBNAIL_WIDTH = 108;
export const THUMBNAIL_IMAGE_PADDING = 8;
export const THUMBNAIL_LABEL_HEIGHT = 24;
export const THUMBNAIL_GAP = 12;
export const THUMBNAIL_PANE_PADDING_Y = 16;

/** Thumbnails kept beyond each end of those in view. */
export const THUMBNAIL_BUFFER = 3;

export type Thumbnail = {
  pageIndex: number;
  /** From the top of the box that holds all thumbnails. */
  top: number;
  /** Size of the image alone. */
  width: number;
  height: number;
  /** Around the image, on each side. */
  padding: number;
  labelHeight: number;
  /** Image, padding and label together. */
  wrapperHeight: number;
};

export type ThumbnailLayout = { items: Thumbnail[]; totalHeight: number };

export function getThumbnailMetaForPage({
  page,
  pageIndex,
  rotation,
  width: outerWidth,
  imagePadding,
  labelHeight,
  top,
}: {
  page: Pick<PdfPageObject, "size">;
  pageIndex: number;
  rotation: number;
  width: number;
  imagePadding: number;
  labelHeight: number;
  top: number;
}): Thumbnail {
  const width = Math.max(1, outerWidth - 2 * imagePadding);
  const turned = getRotatedDimensions({ ...page.size, rotation });
  const height = Math.round((width * turned.height) / turned.width);
  const wrapperHeight = imagePadding + height + imagePadding + labelHeight;
  return { pageIndex, top, width, height, padding: imagePadding, labelHeight, wrapperHeight };
}

export function buildThumbnailLayout({
  basePageRotations,
  pageRotationDeltas,
  pdfDocument,
  width = THUMBNAIL_WIDTH,
  gap = THUMBNAIL_GAP,
  imagePadding = THUMBNAIL_IMAGE_PADDING,
  labelHeight = THUMBNAIL_LABEL_HEIGHT,
  paddingY = THUMBNAIL_PANE_PADDING_Y,
}: {
  basePageRotations: readonly number[];
  pageRotationDeltas: PageRotationDeltas;
  pdfDocument: { pages: Pick<PdfDocumentObject["pages"][number], "size" | "rotation">[] } | null;
  width?: number;
  gap?: number;
  imagePadding?: number;
  labelHeight?: number;
  paddingY?: number;
}): ThumbnailLayout | null {
  if (!pdfDocument) return null;
  let top = paddingY;
  const items = pdfDocument.pages.map((page, pageIndex) => {
    const base = basePageRotations[pageIndex] ?? page.rotation;
    const rotation = normalizeRotation(base + (pageRotationDeltas.get(pageIndex) ?? 0));
    const item = getThumbnailMetaForPage({ page, pageIndex, rotation, width, imagePadding, labelHeight, top });
    top += item.wrapperHeight + gap;
    return item;
  });
  return { items, totalHeight: items.length > 0 ? top - gap + paddingY : 2 * paddingY };
}

const bottomOf = ({ top, wrapperHeight }: Thumbnail) => top + wrapperHeight;

/** Those in view, with a few more at each end. */
export function getVisibleThumbnailItems({
  buffer,
  clientHeight,
  items,
  scrollTop,
}: {
  buffer: number;
  clientHeight: number;
  items: Thumbnail[];
  scrollTop: number;
}): Thumbnail[] {
  // Not measured yet.
  if (clientHeight <= 0) return items.slice(0, 2 * buffer);
  const first = items.findIndex((item) => bottomOf(item) >= scrollTop);
  const start = first < 0 ? Math.max(0, items.length - 1) : first;
  const beyond = items.findIndex((item, index) => index >= start && item.top > scrollTop + clientHeight);
  const end = beyond < 0 ? items.length : beyond;
  return items.slice(Math.max(0, start - buffer), end + buffer);
}

/** Where the list has to scroll so that a thumbnail is in view; nothing when it already is. */
export function scrollTopForThumbnail(
  item: Thumbnail,
  { clientHeight, scrollTop }: { clientHeight: number; scrollTop: number },
  paddingY = THUMBNAIL_PANE_PADDING_Y,
): number | undefined {
  // The list's own inset lies above the box.
  const top = item.top + paddingY;
  const bottom = top + item.wrapperHeight;
  if (top < scrollTop) return Math.max(0, top - paddingY);
  if (bottom > scrollTop + clientHeight) return bottom + paddingY - clientHeight;
}
