/*
 * Draws the column of PDF pages from the scroll plugin's layout, in which only the pages near the
 * viewport are listed. A hook subscribes to that layout for one document, and the component
 * adjusts it for turned pages, marks it as ready and then draws a spacer, the rows of pages and a
 * second spacer. What a page contains is left to the caller's renderPage. Nothing is drawn until a
 * layout of the current document has arrived.
 */
import { type PageLayout, type ScrollerLayout, useScrollPlugin } from "@embedpdf/plugin-scroll/react";
import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from "react";
import type { PageRotationDeltas } from "../../lib/pdf/rotation";
import {
  applyPageRotationDeltasToScrollerLayout,
  type PageRulers,
  spaceForTurnedPages,
} from "../../lib/pdf/scroller-layout";

const NO_LAYOUT = { layout: null, owner: null };

/** The kit's layout of the document: only the pages near the viewport, with the room that the others take. */
function useScrollerLayout(documentId: string): ScrollerLayout | null {
  const { plugin } = useScrollPlugin();
  const [state, setState] = useState<{ layout: ScrollerLayout | null; owner: string | null }>(NO_LAYOUT);

  useEffect(() => {
    if (!plugin) return;
    const store = (layout: ScrollerLayout | null) => setState({ layout, owner: documentId });
    const unsubscribe = plugin.onScrollerData(documentId, store);
    // The first read waits for a frame that the cleanup cancels, so a document left within that
    // frame never stores its layout.
    const frame = requestAnimationFrame(() => {
      try {
        store(plugin.getScrollerLayout(documentId));
      } catch {
        // Without a scroll state yet: it announces itself.
        store(null);
      }
    });
    return () => {
      cancelAnimationFrame(frame);
      unsubscribe();
      setState(NO_LAYOUT);
      plugin.clearLayoutReady(documentId);
    };
  }, [plugin, documentId]);

  // When documentId changes, the first render still holds the previous document's state. Comparing
  // the owner gives null then, not the wrong pages.
  return state.owner === documentId ? state.layout : null;
}

/**
 * Shared constants keep these defaults identical between renders; a new Map or array each time
 * would make the useMemo below recompute on every render.
 */
const UNTURNED: PageRotationDeltas = new Map();
const NO_ROTATIONS: readonly number[] = [];

export type PDFViewerScrollerProps = {
  documentId: string;
  basePageRotations?: readonly number[];
  pageRotationDeltas?: PageRotationDeltas;
  /** None while nothing is turned. */
  rulers?: PageRulers | null;
  renderPage: (page: PageLayout) => ReactNode;
};

/** The column of pages, each turned as the member wants it. */
export function PDFViewerScroller({
  documentId,
  basePageRotations = NO_ROTATIONS,
  pageRotationDeltas = UNTURNED,
  rulers = null,
  renderPage,
}: PDFViewerScrollerProps) {
  const { plugin } = useScrollPlugin();
  const stored = useScrollerLayout(documentId);
  const layout = useMemo(() => {
    // Without rulers the stored layout passes through as it is, and the rotations have no effect.
    if (!stored || !rulers) return stored;
    return spaceForTurnedPages(
      applyPageRotationDeltasToScrollerLayout({ basePageRotations, layout: stored, pageRotationDeltas }),
      rulers,
    );
  }, [stored, rulers, basePageRotations, pageRotationDeltas]);

  // The kit then scrolls to where the document was left.
  useLayoutEffect(() => {
    // The cleanup in useScrollerLayout withdraws this mark, so a document that is shown again has
    // to be marked again.
    if (layout) plugin?.setLayoutReady(documentId);
  }, [plugin, documentId, layout]);

  if (!layout) return null;
  // The same gap separates the rows and the pages within a row.
  const gap: CSSProperties = { gap: layout.pageGap };
  return (
    <div
      className="relative mx-auto box-border"
      style={{ width: layout.totalWidth, height: layout.totalHeight }}
      data-slot="pdf-viewer-pages"
    >
      <div style={{ height: layout.startSpacing }} />
      <div className="relative box-border flex min-w-fit flex-col items-center" style={gap}>
        {layout.items.map((item) => (
          <div key={item.pageNumbers[0]} className="flex justify-center" style={gap}>
            {item.pageLayouts.map((page) => (
              <div
                key={page.pageNumber}
                className="relative"
                style={{
                  width: page.rotatedWidth,
                  height: page.rotatedHeight,
                  zIndex: page.elevated ? 1 : undefined,
                }}
              >
                {renderPage(page)}
              </div>
            ))}
          </div>
        ))}
      </div>
      <div style={{ height: layout.endSpacing }} />
    </div>
  );
}
