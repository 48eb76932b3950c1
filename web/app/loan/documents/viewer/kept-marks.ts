import type { PdfAnnotationObject } from "@embedpdf/models";
import { type AnnotationEvent, type AnnotationScope, useAnnotationCapability } from "@embedpdf/plugin-annotation/react";
import { useEffect } from "react";
import { keepDrawn, readDrawn } from "@/lib/data/drafts";
import { entryOf } from "./kit-names";

interface Mark {
  id: string;
  pageIndex: number;
  drawn: PdfAnnotationObject;
  /** No longer written: changes of what had come with a file were kept, too. */
  isOwn?: boolean;
}

const marksOf = (documentId: string): Mark[] =>
  (readDrawn<Mark[]>(entryOf(documentId)) ?? []).filter(({ isOwn = true }) => isOwn);

const asDate = (stored: Date | undefined) => stored && new Date(stored);

/** What was drawn here on a file, by its name in the kit. */
export const drawnOn = (documentId: string): PdfAnnotationObject[] =>
  marksOf(documentId).map(({ drawn }) => ({
    ...drawn,
    created: asDate(drawn.created),
    modified: asDate(drawn.modified),
  }));

type Change = Exclude<AnnotationEvent, { type: "loaded" }>;

function keepMark(file: AnnotationScope, { type, documentId, annotation: { id }, pageIndex }: Change): void {
  const others = marksOf(documentId).filter((mark) => mark.id !== id);
  const drawn = type === "delete" ? undefined : file.getAnnotationById(id)?.object;
  const next = drawn ? [...others, { id, pageIndex, drawn }] : others;
  keepDrawn(entryOf(documentId), next.length > 0 ? next : undefined);
}

function drawAgain(file: AnnotationScope, documentId: string): void {
  const { pages } = file.getState();
  for (const mark of drawnOn(documentId)) if (mark.pageIndex in pages) file.createAnnotation(mark.pageIndex, mark);
}

/**
 * The kit forgets what was drawn on a file as soon as its tab or the page is left. A member who looks something up
 * elsewhere finds the marks again, on a newer version of the document too; "Undo" takes them back.
 */
export function useKeptMarks(): void {
  const { provides: annotations } = useAnnotationCapability();
  useEffect(() => {
    // What is drawn again is kept already, and to write it all with each mark takes long where there are many.
    let isDrawnAgain = false;
    return annotations?.onAnnotationEvent((event) => {
      const file = annotations.forDocument(event.documentId);
      if (event.type === "loaded") {
        isDrawnAgain = true;
        drawAgain(file, event.documentId);
        isDrawnAgain = false;
      } else if (!event.committed && !isDrawnAgain) keepMark(file, event);
    });
  }, [annotations]);
}
