import { ignore } from "@embedpdf/models";
import { useDocumentManagerCapability, useOpenDocuments } from "@embedpdf/plugin-document-manager/react";
import { useEffect } from "react";
import type { ReviewProps, ViewerDocument } from "./document-viewer";
import { LoadedDocumentViewerContent } from "./loaded-document";
import { DocumentErrorState, DocumentLoadingState } from "./viewer-states";

/** Opens and closes files in the kit as the tabs have them. */
function useDocumentsInStep(documents: ViewerDocument[], activeDocumentId: string | undefined) {
  const { provides: manager } = useDocumentManagerCapability();
  useEffect(() => {
    if (!manager) return;
    const listed = new Set(documents.filter(({ url }) => url).map(({ id }) => id));
    for (const { id } of manager.getOpenDocuments())
      if (!listed.has(id)) manager.closeDocument(id).wait(ignore, ignore);
    for (const { id, name, url } of documents) {
      if (!url || manager.isDocumentOpen(id)) continue;
      manager
        .openDocumentUrl({ documentId: id, name, url, autoActivate: id === activeDocumentId })
        .wait(ignore, ignore);
    }
    if (activeDocumentId && manager.isDocumentOpen(activeDocumentId)) manager.setActiveDocument(activeDocumentId);
  }, [manager, documents, activeDocumentId]);
}

export function DocumentViewerContent({
  documents,
  activeDocumentId,
  ...review
}: ReviewProps & { documents: ViewerDocument[]; activeDocumentId?: string }) {
  useDocumentsInStep(documents, activeDocumentId);
  const open = useOpenDocuments().find(({ id }) => id === activeDocumentId);
  const active = documents.find(({ id }) => id === activeDocumentId);
  if (active?.loading) return <DocumentLoadingState />;
  if (!active?.url) return <DocumentErrorState />;
  if (open?.status === "error") {
    return (
      <DocumentErrorState message="Try opening the document again. If it still does not load, contact your administrator." />
    );
  }
  if (open?.status !== "loaded") return <DocumentLoadingState />;
  return <LoadedDocumentViewerContent documentId={active.id} {...review} />;
}
