/*
 * Connects the selection plugin with the pages and the browser. One component registers a page and
 * paints the rectangles that the plugin reports for it, while two others draw nothing and listen
 * on the window and the document to end or copy a selection. They share no React state: each goes
 * to the plugin with its documentId.
 */
import type { Rect } from "@embedpdf/models";
import { useSelectionCapability, useSelectionPlugin } from "@embedpdf/plugin-selection/react";
import { useEffect, useState } from "react";

const TEXT_SELECTION_BACKGROUND = "rgba(59, 130, 246, 0.14)";

/** Makes the text of a page selectable and shows what is selected. */
export function PDFViewerTextSelectionLayer({
  documentId,
  pageIndex,
  scale,
}: {
  documentId: string;
  pageIndex: number;
  scale: number;
}) {
  const { plugin } = useSelectionPlugin();
  const [rects, setRects] = useState<Rect[]>([]);
  // What the registration returns serves as the effect's cleanup. The scale is not a dependency,
  // so zooming repaints without registering again.
  useEffect(
    () => plugin?.registerSelectionOnPage({ documentId, pageIndex, onRectsChange: (change) => setRects(change.rects) }),
    [plugin, documentId, pageIndex],
  );
  // The rectangles are kept unscaled: an origin.x of 100 lies at 150 pixels when the scale is 1.5.
  return rects.map(({ origin, size }, index) => (
    <div
      key={`${index}:${origin.x}:${origin.y}`}
      className="pointer-events-none absolute"
      style={{
        left: origin.x * scale,
        top: origin.y * scale,
        width: size.width * scale,
        height: size.height * scale,
        background: TEXT_SELECTION_BACKGROUND,
      }}
    />
  ));
}

/** The kit ends a selection by itself only while the pointer is over a page. */
type EndsSelection = { endSelection?: (documentId: string, modeId: string) => void };

/** Finishes a selection whose pointer was released beside the pages, or that the window lost. */
export function PDFViewerSelectionReleaseGuard({ documentId }: { documentId: string }) {
  const { plugin } = useSelectionPlugin();
  const { provides: selections } = useSelectionCapability();
  useEffect(() => {
    if (!selections) return;
    const selection = selections.forDocument(documentId);
    // Holds until a selection begins and reports its own mode.
    let modeId = "pointerMode";
    let frame = 0;
    const finish = () => {
      const { selecting, selection: selected } = selection.getState();
      // Nothing is left to do if the selection was already ended in the normal way.
      if (!selecting) return;
      // The cast reaches a method that the plugin's type doesn't offer. If it is absent at run
      // time, the optional call does nothing. A selection that never got a range is cleared
      // instead.
      if (selected) (plugin as unknown as EndsSelection | null)?.endSelection?.(documentId, modeId);
      else selection.clear();
    };
    // Waiting a frame lets the handlers of the same event run first. Several events within one
    // frame lead to a single finish.
    const finishSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(finish);
    };
    const unsubscribe = selection.onBeginSelection((begun) => {
      modeId = begun.modeId;
    });
    const ends = ["pointerup", "pointercancel", "blur"] as const;
    for (const end of ends) window.addEventListener(end, finishSoon);
    return () => {
      cancelAnimationFrame(frame);
      unsubscribe();
      for (const end of ends) window.removeEventListener(end, finishSoon);
    };
  }, [plugin, selections, documentId]);
  return null;
}

/** Fields copy their own text. */
export function isEditableCopyTarget(target: EventTarget | null): boolean {
  // The target can also be the document itself, which has no closest method.
  if (!(target instanceof HTMLElement)) return false;
  return target.isContentEditable || target.closest('input, textarea, [contenteditable="true"]') !== null;
}

/** Copies the selected text of the document wherever the focus is, except in fields. */
export function PDFViewerSelectionCopyShortcut({ documentId }: { documentId: string }) {
  const { provides: selections } = useSelectionCapability();
  useEffect(() => {
    if (!selections) return;
    const selection = selections.forDocument(documentId);
    const copy = (event: Event) => {
      // With nothing selected in the PDF, the browser's own copy goes ahead.
      if (isEditableCopyTarget(event.target) || !selection.getState().selection) return;
      event.preventDefault();
      selection.copyToClipboard();
    };
    const copyByKey = (event: KeyboardEvent) => {
      // Caps Lock turns the key into "C", hence the lower case. Preventing the key's default also
      // keeps the browser from sending a copy event after it, so the text is copied once.
      if (event.key.toLowerCase() === "c" && (event.metaKey || event.ctrlKey)) copy(event);
    };
    document.addEventListener("copy", copy);
    document.addEventListener("keydown", copyByKey);
    return () => {
      document.removeEventListener("copy", copy);
      document.removeEventListener("keydown", copyByKey);
    };
  }, [selections, documentId]);
  return null;
}
