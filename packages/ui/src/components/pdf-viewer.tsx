import { createPluginRegistration } from "@embedpdf/core";
import { EmbedPDF } from "@embedpdf/core/react";
import type { PdfEngine } from "@embedpdf/models";
import { DocumentManagerPluginPackage } from "@embedpdf/plugin-document-manager/react";
import { InteractionManagerPluginPackage } from "@embedpdf/plugin-interaction-manager/react";
import { RenderPluginPackage } from "@embedpdf/plugin-render/react";
import { RotatePluginPackage } from "@embedpdf/plugin-rotate/react";
import { ScrollPluginPackage } from "@embedpdf/plugin-scroll/react";
import { SearchPluginPackage } from "@embedpdf/plugin-search/react";
import { SelectionPluginPackage } from "@embedpdf/plugin-selection/react";
import { ThumbnailPluginPackage } from "@embedpdf/plugin-thumbnail/react";
import { TilingPluginPackage } from "@embedpdf/plugin-tiling/react";
import { ViewportPluginPackage } from "@embedpdf/plugin-viewport/react";
import { ZoomPluginPackage } from "@embedpdf/plugin-zoom/react";
import { type ReactNode, type Ref, useEffect, useState } from "react";
import { loadSharedPdfEngine } from "../lib/pdf/engine";
import { PAGE_GAP } from "../lib/pdf/scroller-layout";
import {
  THUMBNAIL_BUFFER,
  THUMBNAIL_GAP,
  THUMBNAIL_IMAGE_PADDING,
  THUMBNAIL_LABEL_HEIGHT,
  THUMBNAIL_PANE_PADDING_Y,
  THUMBNAIL_WIDTH,
} from "../lib/pdf/thumbnails";
import { DEFAULT_ZOOM, MAX_ZOOM, MIN_ZOOM } from "../lib/pdf/zoom";
import { PDFViewerDocumentLoader } from "./pdf-viewer/document-loader";
import { PDFViewerFallbackShell } from "./pdf-viewer/fallback-shell";
import type { PDFViewerHandle } from "./pdf-viewer/open-document";
import type { PageExtras } from "./pdf-viewer/page";
import {
  PDFViewerScrollAreaResolverContext,
  type ResolveScrollAreaViewport,
  resolveDefaultScrollAreaViewport,
} from "./pdf-viewer/scroll-area";

export type PDFViewerProps = PageExtras & {
  ref?: Ref<PDFViewerHandle>;
  /** The address of the PDF. */
  src?: string;
  /** The name for downloads; without it the last part of the address is taken. */
  fileName?: string;
  /** Goes to the outer frame, which fills its container. */
  className?: string;
  /** 1 is 100 %. */
  defaultZoom?: number;
  showToolbar?: boolean;
  showRotateControls?: boolean;
  showDownload?: boolean;
  /** Lets the member look at a file of their own. It is sent nowhere. */
  showUpload?: boolean;
  /** Controls of the host, after the search. */
  toolbarActions?: ReactNode;
  /** Finds the element that scrolls inside a scroll area of the viewer. */
  resolveScrollAreaViewport?: ResolveScrollAreaViewport;
  onActivePageChange?: (pageNumber: number) => void;
  onDocumentLoadSuccess?: (pageCount: number) => void;
  onPdfUpload?: (file: File) => void;
};

const createPlugins = (defaultZoom: number) => [
  createPluginRegistration(DocumentManagerPluginPackage),
  createPluginRegistration(ViewportPluginPackage, { viewportGap: PAGE_GAP }),
  createPluginRegistration(ScrollPluginPackage, { defaultBufferSize: 2, defaultPageGap: PAGE_GAP }),
  // Filled-in fields and written notes belong to the picture of a page.
  createPluginRegistration(RenderPluginPackage, { withForms: true, withAnnotations: true }),
  createPluginRegistration(TilingPluginPackage, { tileSize: 768, overlapPx: 2.5, extraRings: 0 }),
  createPluginRegistration(InteractionManagerPluginPackage),
  createPluginRegistration(SelectionPluginPackage, { marquee: { enabled: false } }),
  createPluginRegistration(SearchPluginPackage, { showAllResults: true }),
  createPluginRegistration(ThumbnailPluginPackage, {
    width: THUMBNAIL_WIDTH,
    imagePadding: THUMBNAIL_IMAGE_PADDING,
    labelHeight: THUMBNAIL_LABEL_HEIGHT,
    gap: THUMBNAIL_GAP,
    paddingY: THUMBNAIL_PANE_PADDING_Y,
    buffer: THUMBNAIL_BUFFER,
    autoScroll: true,
    scrollBehavior: "auto",
  }),
  createPluginRegistration(ZoomPluginPackage, {
    defaultZoomLevel: defaultZoom,
    minZoom: MIN_ZOOM,
    maxZoom: MAX_ZOOM,
  }),
  createPluginRegistration(RotatePluginPackage),
];

function useSharedPdfEngine() {
  const [state, setState] = useState<{ engine: PdfEngine | null; error: Error | null }>({ engine: null, error: null });
  useEffect(() => {
    let isGone = false;
    loadSharedPdfEngine().then(
      (engine) => isGone || setState({ engine, error: null }),
      (cause: unknown) => {
        const error = cause instanceof Error ? cause : new Error("Failed to load the PDF engine", { cause });
        if (!isGone) setState({ engine: null, error });
      },
    );
    return () => {
      isGone = true;
    };
  }, []);
  return state;
}

/** The file to show: the one that the member picked, as long as the address given is still the same. */
function useShownFile(src: string | undefined) {
  const [upload, setUpload] = useState<{ src?: string; url: string | null }>({ src, url: null });
  const { url } = upload;
  // Another address ends the upload for good.
  if (upload.src !== src) setUpload({ src, url: null });
  useEffect(() => (url ? () => URL.revokeObjectURL(url) : undefined), [url]);
  const show = (file: File) => setUpload({ src, url: URL.createObjectURL(file) });
  return [url ?? src ?? "", show] as const;
}

/** A PDF in a frame of its own: pages that scroll, turn and can be searched, copied and downloaded. */
export function PDFViewer({
  src,
  defaultZoom = DEFAULT_ZOOM,
  showToolbar = true,
  showRotateControls = true,
  showDownload = true,
  showUpload = true,
  resolveScrollAreaViewport = resolveDefaultScrollAreaViewport,
  onPdfUpload,
  ...others
}: PDFViewerProps) {
  const { engine, error } = useSharedPdfEngine();
  const [plugins] = useState(() => createPlugins(defaultZoom));
  const [pdfFile, show] = useShownFile(src);
  const props = {
    ...others,
    defaultZoom,
    showToolbar,
    showRotateControls,
    showDownload,
    showUpload,
    onUploadFile: (file: File) => {
      show(file);
      onPdfUpload?.(file);
    },
  };
  if (error) return <PDFViewerFallbackShell {...props} state="error" errorMessage="Unable to load the PDF engine." />;
  if (!engine) return <PDFViewerFallbackShell {...props} state="loading" />;
  return (
    <PDFViewerScrollAreaResolverContext value={resolveScrollAreaViewport}>
      <EmbedPDF engine={engine} plugins={plugins}>
        <PDFViewerDocumentLoader {...props} pdfFile={pdfFile} />
      </EmbedPDF>
    </PDFViewerScrollAreaResolverContext>
  );
}
