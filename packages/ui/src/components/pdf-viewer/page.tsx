import type { PdfDocumentObject, Rotation } from "@embedpdf/models";
import { PagePointerProvider } from "@embedpdf/plugin-interaction-manager/react";
import { Rotate } from "@embedpdf/plugin-rotate/react";
import type { PageLayout } from "@embedpdf/plugin-scroll/react";
import { SearchLayer } from "@embedpdf/plugin-search/react";
import type { PointerEvent, ReactNode } from "react";
import { cn } from "../../lib/parts/cn";
import { rotationToDegrees } from "../../lib/pdf/rotation";
import { PDFViewerLinkLayer } from "./link-layer";
import { PagePicture, PageTiles } from "./page-picture";
import { PDFViewerPageText } from "./page-text";
import { PDFViewerTextSelectionLayer } from "./text-selection";

/** A cheap picture of the whole page lies under the sharp tiles, so that no part is ever blank. */
const PAGE_BASE_RENDER_MAX_SCALE = 1;
const PAGE_BASE_RENDER_DPR = 1;

export type PageOverlay = {
  /** Size before turning, in pixels at the current zoom. */
  pageHeight: number;
  pageWidth: number;
  pageNumber: number;
  /** In degrees. */
  rotation: number;
  scale: number;
};

type PagePointerHandler = (event: PointerEvent<HTMLDivElement>, pageNumber: number) => void;

/** What the host adds to each page. */
export type PageExtras = {
  /** Extra class names of a page element. */
  pageClassName?: (pageNumber: number) => string | undefined;
  /** A layer on top of each page. It turns with the page. */
  renderPageOverlay?: (overlay: PageOverlay) => ReactNode;
  onPagePointerDown?: PagePointerHandler;
  onPagePointerMove?: PagePointerHandler;
  onPagePointerUp?: PagePointerHandler;
  onPagePointerCancel?: PagePointerHandler;
};

const UNDER_THE_POINTER = "pointer-events-none absolute inset-0 transition-none";

export function PDFViewerPage({
  documentId,
  pdfDocument,
  page: { pageIndex, pageNumber, width, height },
  rotation,
  scale,
  hasTurnedPages,
  onPageChange,
  ...extras
}: PageExtras & {
  documentId: string;
  pdfDocument: PdfDocumentObject;
  page: PageLayout;
  /** Stored and added turns together. */
  rotation: number;
  scale: number;
  /** Any page of the document is turned. */
  hasTurnedPages: boolean;
  onPageChange: (pageNumber: number) => void;
}) {
  const page = { documentId, pageIndex };
  return (
    <Rotate {...page} rotation={rotation as Rotation}>
      <PagePointerProvider
        key={rotation}
        {...page}
        rotation={rotation}
        data-pdf-viewer-page={pageNumber}
        className={cn("shadow-sm select-none", extras.pageClassName?.(pageNumber))}
        onPointerDown={(event) => extras.onPagePointerDown?.(event, pageNumber)}
        onPointerMove={(event) => extras.onPagePointerMove?.(event, pageNumber)}
        onPointerUp={(event) => extras.onPagePointerUp?.(event, pageNumber)}
        onPointerCancel={(event) => extras.onPagePointerCancel?.(event, pageNumber)}
      >
        <PDFViewerPageText {...page} />
        <div aria-hidden className="pointer-events-none absolute inset-0 bg-white" />
        <PagePicture
          {...page}
          aria-hidden
          scale={Math.min(scale, PAGE_BASE_RENDER_MAX_SCALE)}
          dpr={PAGE_BASE_RENDER_DPR}
          className={cn(UNDER_THE_POINTER, "blur-[0.35px]")}
        />
        {/* The kit chooses tiles by where a page lies unturned: with turned pages some in view would be missing. */}
        {hasTurnedPages && <PagePicture {...page} aria-hidden scale={scale} className={UNDER_THE_POINTER} />}
        <PageTiles aria-hidden {...page} scale={scale} className={UNDER_THE_POINTER} />
        <SearchLayer
          {...page}
          scale={scale}
          highlightColor="rgba(253, 224, 71, 0.45)"
          activeHighlightColor="rgba(249, 115, 22, 0.55)"
          className="pointer-events-none"
        />
        <PDFViewerTextSelectionLayer {...page} scale={scale} />
        <PDFViewerLinkLayer pdfDocument={pdfDocument} pageIndex={pageIndex} scale={scale} onPageChange={onPageChange} />
        {extras.renderPageOverlay?.({
          pageHeight: height,
          pageWidth: width,
          pageNumber,
          rotation: rotationToDegrees(rotation),
          scale,
        })}
      </PagePointerProvider>
    </Rotate>
  );
}
