import type { PdfAnnotationObject } from "@embedpdf/models";
import { type AnnotationEvent, type AnnotationScope, useAnnotationCapability } from "@embedpdf/plugin-annotation/react";
import { useEffect } from "react";
import { keepDrawn, readDrawn } from "@/lib/data/unsent";
import { entryOf } from "./kit-names";

interface Mark {
  id: string;
  pageIndex: number;
  /** Else it came with the file, and was changed. */
  isOwn: boolean;
  /** Null once it was taken away. */
  drawn: PdfAnnotationObject | null;
}

const marksOf = (documentId: string): Mark[] => readDrawn<Mark[]>(entryOf(documentId)) ?? [];

/** Whether somebody has drawn on the file here. */
export const isMarked = (documentId: string): boolean => marksOf(documentId).length > 0;

type Change = Exclude<AnnotationEvent, { type: "loaded" }>;

function keepMark(file: AnnotationScope, { type, documentId, annotation: { id }, pageIndex }: Change): void {
  const marks = marksOf(documentId);
  const isOwn = marks.find((mark) => mark.id === id)?.isOwn ?? type === "create";
  const drawn = type === "delete" ? null : (file.getAnnotationById(id)?.object ?? null);
  const others = marks.filter((mark) => mark.id !== id);
  const next = drawn || !isOwn ? [...others, { id, pageIndex, isOwn, drawn }] : others;
  keepDrawn(entryOf(documentId), next.length > 0 ? next : undefined);
}

const asDate = (stored: Date | undefined) => stored && new Date(stored);

function drawAgain(file: AnnotationScope, marks: Mark[]): void {
  const { pages } = file.getState();
  for (const { id, pageIndex, isOwn, drawn } of marks) {
    const mark = drawn && { ...drawn, created: asDate(drawn.created), modified: asDate(drawn.modified) };
    const isThere = file.getAnnotationById(id) !== null;
    if (isThere && mark) file.updateAnnotation(pageIndex, id, mark);
    else if (isThere) file.deleteAnnotation(pageIndex, id);
    else if (isOwn && mark && pageIndex in pages) file.createAnnotation(pageIndex, mark);
  }
}

/**
 * The kit forgets what was drawn on a file as soon as its tab or the page is left. Somebody who looks something up elsewhere
 * finds the marks again, on a newer version of the document too; "Undo" takes them back.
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
        drawAgain(file, marksOf(event.documentId));
        isDrawnAgain = false;
      } else if (!event.committed && !isDrawnAgain) keepMark(file, event);
    });
  }, [annotations]);
}
