import { useDocumentState, useRegistry } from "@embedpdf/core/react";
import { ignore, PdfErrorCode, type PdfErrorReason } from "@embedpdf/models";
import { useEffect, useState } from "react";

/** The words of a page, for those to whom its picture says nothing. */
export function PDFViewerPageText({ documentId, pageIndex }: { documentId: string; pageIndex: number }) {
  const { registry } = useRegistry();
  const pdfDocument = useDocumentState(documentId)?.document;
  const [text, setText] = useState("");
  useEffect(() => {
    if (!registry || !pdfDocument) return;
    const engine = registry.getEngine();
    const page = pdfDocument.pages[pageIndex]!;
    let task: { abort: (reason: PdfErrorReason) => void } | undefined;
    const read = () => {
      const reading = engine.extractText(pdfDocument, [pageIndex]);
      reading.wait(setText, ignore);
      task = reading;
    };
    // Of a page without any, as a scan is, the engine would give whatever stands in its memory.
    const looking = engine.getPageGeometry(pdfDocument, page);
    looking.wait(({ runs }) => (runs.length > 0 ? read() : setText("")), ignore);
    task = looking;
    return () => task?.abort({ code: PdfErrorCode.Cancelled, message: "The page left the view." });
  }, [registry, pdfDocument, pageIndex]);
  return (
    <section aria-label={`Page ${pageIndex + 1}`} className="sr-only">
      {text.split(/[\r\n]+/).map((line, index) => (
        <p key={`${index}:${line}`}>{line}</p>
      ))}
    </section>
  );
}
