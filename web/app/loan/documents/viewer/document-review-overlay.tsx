import { cn } from "@velto/ui/lib/parts/cn";
import type { ExtractionCitation } from "../records";
import type { ReviewProps } from "./document-viewer";

const SMALLEST_BOX = 0.005;

const percent = (share: number) => `${share * 100}%`;

/** The box around a citation's points, as shares of the page. */
export function citationBox({ normalizedPolygon = [] }: ExtractionCitation) {
  if (normalizedPolygon.length === 0) return null;
  const [xs, ys] = [normalizedPolygon.map(({ x }) => x), normalizedPolygon.map(({ y }) => y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return {
    left: percent(left),
    top: percent(top),
    width: percent(Math.max(SMALLEST_BOX, Math.max(...xs) - left)),
    height: percent(Math.max(SMALLEST_BOX, Math.max(...ys) - top)),
  };
}

/** Where a fact was read from, and what was said about which spot. */
export function DocumentReviewOverlay({
  pageNumber,
  activeCitations,
  commentPins,
  commentMode,
  onCommentPinSelect,
}: ReviewProps & { pageNumber: number }) {
  return (
    <div className={cn("absolute inset-0 z-10", commentMode ? "cursor-crosshair" : "pointer-events-none")}>
      {activeCitations.map((citation, index) => {
        const box = (citation.page ?? 1) === pageNumber && citationBox(citation);
        if (!box) return;
        return (
          <div
            key={index}
            role="img"
            aria-label={citation.referenceText ?? "Extracted field citation"}
            data-citation=""
            className="absolute scroll-m-10 rounded-xs border-2 border-app-blue bg-app-blue/15"
            style={box}
          />
        );
      })}
      {commentPins
        .filter((pin) => pin.pageNumber === pageNumber)
        .map(({ id, x, y, resolved, stale }, index) => (
          <button
            key={id}
            type="button"
            aria-label={`Open comment ${index + 1}${resolved ? ", resolved" : ""}${stale ? ", from an older version" : ""}`}
            className={cn(
              "pointer-events-auto absolute flex size-6 -translate-1/2 cursor-pointer items-center justify-center rounded-full bg-app-blue text-xs font-medium text-white shadow-sm outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-offset-1",
              (resolved || stale) && "opacity-60",
            )}
            style={{ left: percent(x), top: percent(y) }}
            onClick={(event) => {
              event.stopPropagation();
              onCommentPinSelect(id);
            }}
          >
            {index + 1}
          </button>
        ))}
    </div>
  );
}
