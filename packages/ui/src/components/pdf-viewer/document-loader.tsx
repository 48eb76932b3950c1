import { useRegistry } from "@embedpdf/core/react";
import type { PdfDocumentObject } from "@embedpdf/models";
import { ignore } from "@embedpdf/models";
import { useActiveDocument, useDocumentManagerCapability } from "@embedpdf/plugin-document-manager/react";
import { useEffect, useRef, useState } from "react";
import { PDFViewerFallbackShell } from "./fallback-shell";
import { type OpenDocumentProps, PDFViewerInner } from "./open-document";

/** Opens each new file in the kit and closes those before it. Gives the address that couldn't be opened. */
function useOpenedFile(pdfFile: string, onLoad: ((pageCount: number) => void) | undefined) {
  const { provides: documents } = useDocumentManagerCapability();
  const { registry } = useRegistry();
  const [failedFile, setFailedFile] = useState<string | null>(null);
  const latestOnLoad = useRef(onLoad);
  useEffect(() => {
    latestOnLoad.current = onLoad;
  }, [onLoad]);

  const openedFile = useRef("");
  useEffect(() => {
    if (!documents || !registry || !pdfFile || pdfFile === openedFile.current) return;
    openedFile.current = pdfFile;
    setFailedFile(null);
    const previous = documents.getOpenDocuments().map(({ id }) => id);
    const fail = () => {
      if (openedFile.current === pdfFile) setFailedFile(pdfFile);
    };
    const finish = (opened: PdfDocumentObject) => {
      // The viewer was closed meanwhile: nothing else would free the document's memory.
      if (registry.isDestroyed()) return registry.getEngine().closeDocument(opened).wait(ignore, ignore);
      latestOnLoad.current?.(opened.pageCount);
      for (const id of previous) documents.closeDocument(id).wait(ignore, ignore);
    };
    const mode = pdfFile.startsWith("blob:") ? "full-fetch" : "auto";
    documents.openDocumentUrl({ url: pdfFile, mode }).wait(({ task }) => task.wait(finish, fail), fail);
  }, [documents, registry, pdfFile]);

  return failedFile === pdfFile;
}

export type DocumentLoaderProps = OpenDocumentProps & {
  /** The address of the file to show; empty for none. */
  pdfFile: string;
  onUploadFile: (file: File) => void;
  onDocumentLoadSuccess?: (pageCount: number) => void;
};

export function PDFViewerDocumentLoader({ onDocumentLoadSuccess, ...props }: DocumentLoaderProps) {
  const { pdfFile } = props;
  const hasFailedToOpen = useOpenedFile(pdfFile, onDocumentLoadSuccess);
  const { activeDocument } = useActiveDocument();
  const hasFailed = hasFailedToOpen || activeDocument?.status === "error";
  if (!pdfFile) return <PDFViewerFallbackShell {...props} state="empty" />;
  if (hasFailed) return <PDFViewerFallbackShell {...props} state="error" />;
  if (!activeDocument) return <PDFViewerFallbackShell {...props} state="loading" />;
  return (
    <PDFViewerInner
      {...props}
      key={activeDocument.id}
      documentId={activeDocument.id}
      pdfDocument={activeDocument.status === "loaded" ? activeDocument.document : null}
    />
  );
}
