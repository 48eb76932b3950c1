import { ignore } from "@embedpdf/models";
import { useDocumentManagerCapability, useOpenDocuments } from "@embedpdf/plugin-document-manager/react";
import { useHistoryCapability } from "@embedpdf/plugin-history/react";
import { useEffect, useRef } from "react";
import type { ReviewProps, ViewerDocument } from "./document-viewer";
import { LoadedDocumentViewerContent } from "./loaded-document";
import { DocumentErrorState, DocumentLoadingState } from "./viewer-states";

/** A file's name in the kit. One that is closed stays there for another moment, so each opening has a name of its own. */
const nameInKit = (id: string, opening: number) => `${id}#${opening}`;
const isFileOf = (name: string, id: string) => name.startsWith(`${id}#`);

/** Opens and closes files in the kit as the tabs have them. */
function useDocumentsInStep(documents: ViewerDocument[], activeDocumentId: string | undefined) {
  const { provides: manager } = useDocumentManagerCapability();
  const { provides: histories } = useHistoryCapability();
  const files = useRef(new Map<string, { name: string; url: string }>());
  const openings = useRef(0);
  useEffect(() => {
    if (!manager) return;
    const listed = new Map(documents.map(({ id, url }) => [id, url]));
    const isDrawnOn = (name: string) =>
      manager.getDocumentState(name)?.status === "loaded" &&
      histories?.forDocument(name).getHistoryState().global.canUndo === true;
    for (const [id, file] of files.current) {
      const url = listed.get(id);
      // A newer file takes the place of the one on screen, unless that would take away what was drawn on it.
      if (url === file.url || (url && isDrawnOn(file.name))) continue;
      files.current.delete(id);
      manager.closeDocument(file.name).wait(ignore, ignore);
    }
    for (const { id, name, url } of documents) {
      if (!url || files.current.has(id)) continue;
      openings.current += 1;
      const documentId = nameInKit(id, openings.current);
      files.current.set(id, { name: documentId, url });
      manager.openDocumentUrl({ documentId, name, url, autoActivate: id === activeDocumentId }).wait(ignore, ignore);
    }
    const active = files.current.get(activeDocumentId ?? "");
    if (active && manager.isDocumentOpen(active.name)) manager.setActiveDocument(active.name);
  }, [manager, histories, documents, activeDocumentId]);
}

export function DocumentViewerContent({
  documents,
  activeDocumentId,
  ...review
}: ReviewProps & { documents: ViewerDocument[]; activeDocumentId?: string }) {
  useDocumentsInStep(documents, activeDocumentId);
  const open = useOpenDocuments().findLast(({ id }) => isFileOf(id, activeDocumentId ?? ""));
  const active = documents.find(({ id }) => id === activeDocumentId);
  if (active?.loading) return <DocumentLoadingState />;
  if (!active?.url) return <DocumentErrorState />;
  if (open?.status === "error") {
    return (
      <DocumentErrorState message="Try opening the document again. If it still does not load, contact your administrator." />
    );
  }
  if (open?.status !== "loaded") return <DocumentLoadingState />;
  return <LoadedDocumentViewerContent documentId={open.id} {...review} />;
}
