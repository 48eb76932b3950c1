import { useReactFlow } from "@xyflow/react";
import { useReducedMotion } from "motion/react";

/** A small drawing isn't enlarged, and a margin stays around it. */
export const FIT = { maxZoom: 1, padding: "12%" } as const;

const MARGIN = 24;

/** How far an element must move to lie between two edges. If it is too long, its beginning is shown. */
const distanceInto = (start: number, end: number, from: number, to: number): number =>
  start < from + MARGIN ? from + MARGIN - start : Math.max(Math.min(0, to - MARGIN - end), from + MARGIN - start);

/** Moves and zooms the drawing of the nearest `CanvasProvider`. */
export function useCanvasView() {
  const { fitView, zoomIn, zoomOut, getViewport, setViewport } = useReactFlow();
  const duration = useReducedMotion() ? 0 : 200;
  return {
    fitView: () => void fitView({ ...FIT, duration }),
    zoomIn: () => void zoomIn({ duration }),
    zoomOut: () => void zoomOut({ duration }),
    /** Moves the drawing as little as needed to show one of its elements. */
    reveal: (element: Element) => {
      const canvas = element.closest(".react-flow")!;
      // The browser has scrolled containers towards the focused element already, which the drawing doesn't know about.
      for (let part = element.parentElement; part && canvas.contains(part); part = part.parentElement)
        part.scrollTo({ top: 0, left: 0, behavior: "instant" });
      const view = canvas.getBoundingClientRect();
      const box = element.getBoundingClientRect();
      const x = distanceInto(box.left, box.right, view.left, view.right);
      const y = distanceInto(box.top, box.bottom, view.top, view.bottom);
      const viewport = getViewport();
      if (x || y) void setViewport({ ...viewport, x: viewport.x + x, y: viewport.y + y });
    },
  };
}
