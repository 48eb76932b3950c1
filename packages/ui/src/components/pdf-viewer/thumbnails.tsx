/*
 * Shows the pages of a PDF as a keyboard-operable list of thumbnails. The scroll area measures its
 * viewport, computes a layout for all pages and renders just the items near the visible part,
 * inside a box as high as the whole list. The outer component supplies the look of each item and
 * turns clicks and keys into onSelectPage calls with a selection mode. The current page and the
 * selection belong to the caller and come back as props, after which the list scrolls to the
 * current page.
 */
import type { PdfDocumentObject } from "@embedpdf/models";
import { ThumbImg } from "@embedpdf/plugin-thumbnail/react";
import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { cn } from "../../lib/parts/cn";
import type { PageSelectionMode } from "../../lib/pdf/page-selection";
import { isQuarterTurn, type PageRotationDeltas, rotationToDegrees } from "../../lib/pdf/rotation";
import {
  buildThumbnailLayout,
  getVisibleThumbnailItems,
  scrollTopForThumbnail,
  type Thumbnail,
  THUMBNAIL_BUFFER,
  THUMBNAIL_PANE_PADDING_Y,
} from "../../lib/pdf/thumbnails";
import { PDFViewerScrollArea } from "./scroll-area";

/**
 * The list has the focus, not the option, so the ring of the active option depends on the focus
 * state of the surrounding group.
 */
const THUMBNAIL_FOCUS_RING_CLASS =
  "group-focus-visible/thumbnails:ring-2 group-focus-visible/thumbnails:ring-ring group-focus-visible/thumbnails:ring-offset-1 group-focus-visible/thumbnails:ring-offset-background";

const UNMEASURED = { clientHeight: 0, scrollTop: 0 };

/** Height and offset of the list's scrolling element. */
function useViewportMetrics() {
  // State and not a ref: the element's arrival has to cause a render, so that the effect below can
  // attach its listeners.
  const [viewport, setViewport] = useState<HTMLElement | null>(null);
  const [metrics, setMetrics] = useState(UNMEASURED);
  useLayoutEffect(() => {
    if (!viewport) return;
    const measure = () => setMetrics({ clientHeight: viewport.clientHeight, scrollTop: viewport.scrollTop });
    viewport.addEventListener("scroll", measure);
    const resizes = new ResizeObserver(measure);
    // A ResizeObserver also reports once when it starts to observe, which gives the first
    // measurement without a call of its own.
    resizes.observe(viewport);
    return () => {
      viewport.removeEventListener("scroll", measure);
      resizes.disconnect();
    };
  }, [viewport]);
  return { viewport, setViewport, metrics };
}

type ThumbnailListProps = {
  basePageRotations: readonly number[];
  /** From 1; below that there is none. */
  activePage: number;
  pageRotationDeltas: PageRotationDeltas;
  pdfDocument: PdfDocumentObject | null;
};

/** A list of which only the thumbnails near its viewport exist. It follows the current page. */
export function PDFViewerThumbnailScrollArea({
  activeDescendantId,
  activePage,
  basePageRotations,
  children,
  onKeyDown,
  pageRotationDeltas,
  pdfDocument,
}: ThumbnailListProps & {
  activeDescendantId?: string;
  /**
   * Called for the items near the viewport. The result needs a key and has to place itself at
   * item.top, because the items before it may not exist.
   */
  children: (item: Thumbnail) => ReactNode;
  onKeyDown: (event: KeyboardEvent) => void;
}) {
  const { viewport, setViewport, metrics } = useViewportMetrics();
  // Scrolling renders the component again through the metrics; the memo keeps that from rebuilding
  // the layout of all pages.
  const layout = useMemo(
    () => buildThumbnailLayout({ basePageRotations, pageRotationDeltas, pdfDocument }),
    [basePageRotations, pageRotationDeltas, pdfDocument],
  );
  // Without a layout there are no items, and the box below gets a height of 0.
  const items = getVisibleThumbnailItems({ buffer: THUMBNAIL_BUFFER, items: layout?.items ?? [], ...metrics });

  // Turning a page makes a new layout. The scrolling effect reads it through this ref, not as a
  // dependency, so a turn doesn't move the list. This effect has to stay above the other one:
  // effects run in order, and a page change in the same commit must find the new layout.
  const latestLayout = useRef(layout);
  useEffect(() => {
    latestLayout.current = layout;
  }, [layout]);
  useEffect(() => {
    // Page 1 is item 0. An activePage of 0 looks up index -1, finds nothing and leaves the list
    // where it is.
    const active = latestLayout.current?.items[activePage - 1];
    if (!viewport || !active) return;
    const frame = requestAnimationFrame(() => {
      const top = scrollTopForThumbnail(active, viewport);
      // An undefined offset means that the list stays put.
      if (top !== undefined) viewport.scrollTo({ top });
    });
    return () => cancelAnimationFrame(frame);
  }, [viewport, activePage]);

  return (
    <PDFViewerScrollArea
      viewportRef={setViewport}
      viewportProps={{
        role: "listbox",
        "aria-label": "PDF pages",
        "aria-multiselectable": true,
        "aria-activedescendant": activeDescendantId,
        tabIndex: 0,
        className: "group/thumbnails px-4 outline-none",
        style: { paddingBlock: THUMBNAIL_PANE_PADDING_Y },
        // The options can't take the focus, so a press anywhere hands it to the list, and the keys
        // work from then on. Without preventScroll the browser could move the list while it is
        // being clicked.
        onMouseDown: (event) => event.currentTarget.focus({ preventScroll: true }),
        onKeyDown,
      }}
    >
      <div className="relative" style={{ height: layout?.totalHeight ?? 0 }}>
        {items.map(children)}
      </div>
    </PDFViewerScrollArea>
  );
}

/**
 * Maps a key to the page it leads to, counted from 1 and kept within the document: on page 10 of
 * 10, ArrowDown stays at 10. This needs at least one page, since with a count of 0 ArrowDown would
 * give page 0.
 */
const PAGE_KEYS: Record<string, (page: number, pageCount: number) => number> = {
  ArrowDown: (page, pageCount) => Math.min(pageCount, page + 1),
  ArrowUp: (page) => Math.max(1, page - 1),
  Home: () => 1,
  End: (_, pageCount) => pageCount,
};

/**
 * Shift wins when it is held together with Ctrl or Cmd.
 */
const pointerMode = ({ shiftKey, metaKey, ctrlKey }: { shiftKey: boolean; metaKey: boolean; ctrlKey: boolean }) => {
  if (shiftKey) return "range";
  return metaKey || ctrlKey ? "toggle" : "replace";
};

/** The pages in small. Several can be chosen, to turn them together. */
export function PDFViewerThumbnails({
  documentId,
  pageCount,
  selectedPageIndexes,
  onSelectPage,
  ...list
}: ThumbnailListProps & {
  documentId: string;
  pageCount: number;
  selectedPageIndexes: ReadonlySet<number>;
  onSelectPage: (pageNumber: number, mode: PageSelectionMode) => void;
}) {
  const listId = useId();
  const { activePage, pageRotationDeltas } = list;
  // Used for both the option's id and the list's aria-activedescendant, which have to match. The
  // useId prefix keeps two lists on one screen apart.
  const optionId = (pageNumber: number) => `${listId}-page-${pageNumber}`;

  // Arrows, Home and End choose the page they lead to, or extend a range with Shift. Space adds
  // the current page to the selection or takes it out.
  const pressKey = (event: KeyboardEvent) => {
    if (pageCount < 1) return;
    // Without a current page the keys start from page 1, so ArrowDown then leads to page 2.
    const current = activePage > 0 ? activePage : 1;
    const move = PAGE_KEYS[event.key];
    // Other keys keep their usual effect; this has to come before preventDefault, or Tab could no
    // longer leave the list.
    if (!move && event.key !== " ") return;
    // The browser would otherwise scroll the list by itself on these keys.
    event.preventDefault();
    if (move) onSelectPage(move(current, pageCount), event.shiftKey ? "range" : "replace");
    else onSelectPage(current, "toggle");
  };

  return (
    <PDFViewerThumbnailScrollArea
      {...list}
      activeDescendantId={activePage > 0 ? optionId(activePage) : undefined}
      onKeyDown={pressKey}
    >
      {(item) => {
        const pageNumber = item.pageIndex + 1;
        const isActive = pageNumber === activePage;
        // Selected and current are separate states: a page can be part of the selection without
        // being the current one. The set holds indexes from 0, while the ids, labels and callbacks
        // use numbers from 1.
        const isSelected = selectedPageIndexes.has(item.pageIndex);
        // Since only some options exist at a time, each one states its position and the total
        // count for assistive technology.
        return (
          <div
            key={item.pageIndex}
            data-pdf-viewer-thumbnail={pageNumber}
            className={cn("absolute inset-x-0 flex justify-center", isActive && "z-10")}
            style={{ top: item.top, height: item.wrapperHeight }}
          >
            {/* The list has the keyboard's focus and names this option as its active one. */}
            {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus */}
            <div
              id={optionId(pageNumber)}
              role="option"
              data-pdf-viewer-thumbnail-option={pageNumber}
              aria-current={isActive ? "page" : undefined}
              aria-label={`Page ${pageNumber}`}
              aria-posinset={pageNumber}
              aria-setsize={pageCount}
              aria-selected={isSelected}
              data-selected={isSelected ? "" : undefined}
              onClick={(event) => onSelectPage(pageNumber, pointerMode(event))}
              className={cn(
                "flex size-full flex-col items-center rounded-md text-muted-foreground select-none hover:bg-sidebar-accent",
                (isActive || isSelected) && "bg-sidebar-accent text-foreground",
                isActive && THUMBNAIL_FOCUS_RING_CLASS,
              )}
            >
              <ThumbnailImage documentId={documentId} item={item} delta={pageRotationDeltas.get(item.pageIndex) ?? 0} />
              <div className="flex items-center justify-center text-xs" style={{ height: item.labelHeight }}>
                <span className="min-w-5 text-center tabular-nums">{pageNumber}</span>
              </div>
            </div>
          </div>
        );
      }}
    </PDFViewerThumbnailScrollArea>
  );
}

/** The kit's image shows the stored rotation; the member's turn is added to it. */
function ThumbnailImage({ documentId, item, delta }: { documentId: string; item: Thumbnail; delta: number }) {
  const { width, height, padding } = item;
  // The item's size already includes the added turn, and the image is turned by CSS after it was
  // laid out. For an item of 100 by 140 with a quarter turn, the image is laid out as 140 by 100
  // and fills 100 by 140 once rotated. With a padding of 4 the box around it measures 108 by 148.
  const isTurned = isQuarterTurn(delta);
  return (
    <div
      className="flex shrink-0 items-center justify-center overflow-hidden"
      style={{ width: width + 2 * padding, height: height + 2 * padding, padding }}
    >
      <ThumbImg
        documentId={documentId}
        meta={item}
        className="block max-w-none shrink-0 bg-white object-contain shadow-xs"
        style={{
          width: isTurned ? height : width,
          height: isTurned ? width : height,
          transform: delta ? `rotate(${rotationToDegrees(delta)}deg)` : undefined,
        }}
      />
    </div>
  );
}
