import { ignore } from "@embedpdf/models";
import { useDocumentManagerCapability, useOpenDocuments } from "@embedpdf/plugin-document-manager/react";
import { useHistoryCapability } from "@embedpdf/plugin-history/react";
import { useEffect, useReducer, useRef } from "react";
import type { ReviewProps, ViewerDocument } from "./document-viewer";
import { LoadedDocumentViewerContent } from "./loaded-document";
import { DocumentErrorState, DocumentLoadingState } from "./viewer-states";

/** Opens and closes files in the kit as the tabs have them. */
function useDocumentsInStep(documents: ViewerDocument[], activeDocumentId: string | undefined) {
  const { provides: manager } = useDocumentManagerCapability();
  const { provides: histories } = useHistoryCapability();
  /** Address by id of all files but those that are being closed: these stay in the kit for another moment. */
  const addresses = useRef(new Map<string, string>());
  const [closed, countClosed] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!manager) return;
    const listed = new Map(documents.map(({ id, url }) => [id, url]));
    for (const { id, status } of manager.getOpenDocuments()) {
      const url = listed.get(id);
      const address = addresses.current.get(id);
      // A newer file takes the place of the one on screen, unless that would take away what was drawn on it.
      const isDrawnOn = () =>
        status === "loaded" && histories?.forDocument(id).getHistoryState().global.canUndo === true;
      if (!address || address === url || (url && isDrawnOn())) continue;
      addresses.current.delete(id);
      // The same document may be open again by then.
      manager.closeDocument(id).wait(countClosed, ignore);
    }
    for (const { id, name, url } of documents) {
      if (!url || manager.isDocumentOpen(id)) continue;
      addresses.current.set(id, url);
      manager
        .openDocumentUrl({ documentId: id, name, url, autoActivate: id === activeDocumentId })
        .wait(ignore, ignore);
    }
    if (activeDocumentId && manager.isDocumentOpen(activeDocumentId)) manager.setActiveDocument(activeDocumentId);
  }, [manager, histories, documents, activeDocumentId, closed]);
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
