import { useDocumentState } from "@embedpdf/core/react";
import { AnnotationLayer } from "@embedpdf/plugin-annotation/react";
import { PagePointerProvider } from "@embedpdf/plugin-interaction-manager/react";
import { Rotate } from "@embedpdf/plugin-rotate/react";
import type { PageLayout } from "@embedpdf/plugin-scroll/react";
import { SearchLayer } from "@embedpdf/plugin-search/react";
import { SelectionLayer } from "@embedpdf/plugin-selection/react";
import { PagePicture, PageTiles } from "@velto/ui/components/pdf-viewer/page-picture";
import { PDFViewerPageText } from "@velto/ui/components/pdf-viewer/page-text";
import { toWesternLetters } from "@velto/utils/western-letters";
import { atom, useAtomValue } from "jotai";
import type { FocusEvent, MouseEvent } from "react";
import type { ReviewProps } from "./document-viewer";
import { DocumentReviewOverlay } from "./document-review-overlay";

/**
 * The kit opens a note for editing whenever it appears, after "Redo" as well, and then writes its first text over the one
 * that comes back. A new layer knows nothing of that.
 */
export const redoneAtom = atom(0);

const UNDER_THE_POINTER = "pointer-events-none absolute inset-0";

/**
 * Pixels of a whole page's longer side, as of a legal sheet at 100 %. Telephones make pages that are nine feet high: drawn
 * in full, one takes gigabytes and holds up all other documents.
 */
const LARGEST_PICTURE = 1008;

/** The fonts that notes are written with know no other letters: they would be left out, on screen and in the file. */
function keepNoteReadable({ target }: FocusEvent) {
  if (!(target instanceof HTMLElement) || !target.isContentEditable) return;
  const readable = toWesternLetters(target.innerText);
  if (readable !== target.innerText) target.innerText = readable;
}

export function DocumentPage({
  documentId,
  page: { pageIndex, rotatedWidth, rotatedHeight },
  ...review
}: ReviewProps & { documentId: string; page: PageLayout }) {
  const page = { documentId, pageIndex };
  const redone = useAtomValue(redoneAtom);
  const scale = useDocumentState(documentId)?.scale ?? 1;
  const pictureScale = scale * Math.min(1, LARGEST_PICTURE / Math.max(rotatedWidth, rotatedHeight));
  const pickSpot = ({ clientX, clientY, currentTarget }: MouseEvent) => {
    if (!review.commentMode) return;
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    review.onCommentLocationSelect({
      pageNumber: pageIndex + 1,
      x: (clientX - left) / width,
      y: (clientY - top) / height,
    });
  };
  return (
    // Spots are picked by eye.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
    <div
      data-document-page={pageIndex + 1}
      className="relative bg-white outline outline-border"
      style={{ width: rotatedWidth, height: rotatedHeight }}
      onClick={pickSpot}
      onBlurCapture={keepNoteReadable}
    >
      <Rotate {...page}>
        <PagePointerProvider {...page} className="select-none">
          <PDFViewerPageText {...page} />
          <PagePicture aria-hidden {...page} scale={pictureScale} className={UNDER_THE_POINTER} />
          {pictureScale < scale && <PageTiles aria-hidden {...page} scale={scale} className={UNDER_THE_POINTER} />}
          <SelectionLayer {...page} background="rgba(59, 130, 246, 0.3)" />
          <SearchLayer
            {...page}
            highlightColor="rgba(253, 224, 71, 0.45)"
            activeHighlightColor="rgba(249, 115, 22, 0.55)"
            className={UNDER_THE_POINTER}
          />
          <AnnotationLayer key={redone} {...page} />
        </PagePointerProvider>
      </Rotate>
      <DocumentReviewOverlay pageNumber={pageIndex + 1} {...review} />
    </div>
  );
}
