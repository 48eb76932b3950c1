import {
  useIsViewportGated,
  useViewportCapability,
  useViewportPlugin,
  ViewportElementContext,
} from "@embedpdf/plugin-viewport/react";
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from "react";
import { type PageRulers, scrollOffsetAsDrawn, scrollOffsetAsStored } from "../../lib/pdf/scroller-layout";
import { PDFViewerScrollArea } from "./scroll-area";

/**
 * Registers the scrolling element for a document. The kit knows the pages only as they are stored: offsets to and from
 * it are translated, so that its current page, its rendered pages and its scroll targets fit the turned ones.
 */
function useRegisteredViewport(
  documentId: string,
  element: RefObject<HTMLDivElement | null>,
  rulers: PageRulers | null,
) {
  const { plugin } = useViewportPlugin();
  const latest = useRef({ rulers, report: () => {} });

  useLayoutEffect(() => {
    latest.current.rulers = rulers;
    latest.current.report();
  }, [rulers]);

  useLayoutEffect(() => {
    const viewport = element.current;
    if (!plugin || !viewport) return;
    plugin.registerViewport(documentId);

    const { current } = latest;
    const translate = (to: typeof scrollOffsetAsStored, offset: number) =>
      current.rulers ? to(offset, current.rulers) : offset;
    const offsets = () => ({
      scrollTop: translate(scrollOffsetAsStored, viewport.scrollTop),
      scrollLeft: viewport.scrollLeft,
    });
    const reportOffsets = () => plugin.setViewportScrollMetrics(documentId, offsets());
    const reportSize = () => {
      const { offsetWidth: width, offsetHeight: height, clientWidth, clientHeight, clientLeft, clientTop } = viewport;
      const { scrollWidth } = viewport;
      const scrollHeight = translate(scrollOffsetAsStored, viewport.scrollHeight);
      const box = { width, height, clientWidth, clientHeight, clientLeft, clientTop, scrollWidth, scrollHeight };
      plugin.setViewportResizeMetrics(documentId, { ...box, ...offsets() });
    };

    current.report = reportOffsets;
    viewport.addEventListener("scroll", reportOffsets);
    const resizes = new ResizeObserver(reportSize);
    resizes.observe(viewport);
    const unsubscribe = plugin.onScrollRequest(documentId, ({ x: left, y, behavior = "auto" }) => {
      // The pages it is about are drawn by then.
      requestAnimationFrame(() => viewport.scrollTo({ left, top: translate(scrollOffsetAsDrawn, y), behavior }));
    });
    return () => {
      current.report = () => {};
      unsubscribe();
      resizes.disconnect();
      viewport.removeEventListener("scroll", reportOffsets);
      plugin.unregisterViewport(documentId);
    };
  }, [plugin, documentId, element]);
}

/** The page area of a document. */
export function PDFViewerScrollAreaViewport({
  children,
  className,
  documentId,
  element,
  rulers,
}: {
  children: ReactNode;
  className?: string;
  documentId: string;
  /** Receives the element that scrolls. */
  element: RefObject<HTMLDivElement | null>;
  /** Where the pages lie with and without the member's turns; none while nothing is turned. */
  rulers: PageRulers | null;
}) {
  useRegisteredViewport(documentId, element, rulers);
  const { provides: viewports } = useViewportCapability();
  const isGated = useIsViewportGated(documentId);
  return (
    <ViewportElementContext value={element as RefObject<HTMLDivElement>}>
      <PDFViewerScrollArea
        className={className}
        viewportProps={{
          className: "relative select-none selection:bg-transparent",
          style: { padding: viewports?.getViewportGap() ?? 0 },
        }}
        viewportRef={element as RefObject<HTMLElement | null>}
      >
        {!isGated && children}
      </PDFViewerScrollArea>
    </ViewportElementContext>
  );
}
