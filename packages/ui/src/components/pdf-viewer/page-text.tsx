import { useDocumentState, useRegistry } from "@embedpdf/core/react";
import { ignore, PdfErrorCode } from "@embedpdf/models";
import { useEffect, useState } from "react";

/** The words of a page, for those to whom its picture says nothing. */
export function PDFViewerPageText({ documentId, pageIndex }: { documentId: string; pageIndex: number }) {
  const { registry } = useRegistry();
  const pdfDocument = useDocumentState(documentId)?.document;
  const [text, setText] = useState("");
  useEffect(() => {
    if (!registry || !pdfDocument) return;
    const task = registry.getEngine().extractText(pdfDocument, [pageIndex]);
    task.wait(setText, ignore);
    return () => task.abort({ code: PdfErrorCode.Cancelled, message: "The page left the view." });
  }, [registry, pdfDocument, pageIndex]);
  return (
    <section aria-label={`Page ${pageIndex + 1}`} className="sr-only">
      {text.split(/[\r\n]+/).map((line, index) => (
        <p key={`${index}:${line}`}>{line}</p>
      ))}
    </section>
  );
}
