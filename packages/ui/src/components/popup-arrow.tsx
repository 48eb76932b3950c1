import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";

/** Places an arrow on the edge that faces the anchor, its base just inside the panel. */
export const popupArrowClassName =
  "pointer-events-none size-5 data-[side=bottom]:top-[-8.25px] data-[side=left]:right-[-8.25px] data-[side=left]:rotate-90 data-[side=right]:left-[-8.25px] data-[side=right]:-rotate-90 data-[side=top]:bottom-[-8.25px] data-[side=top]:rotate-180";

const SLOPES = "M0 10c3.4 0 4.7-1 6.1-2.8l2.5-3.5c.7-1 2.1-1 2.8 0l2.5 3.5c1.4 1.8 2.7 2.8 6.1 2.8";

/** A smooth peak on a flat base, in the upper half of a square so that turning it keeps the distance. */
export function PopupArrowGlyph({
  outlined = false,
  className,
  ...props
}: ComponentProps<"svg"> & { outlined?: boolean }) {
  return (
    <svg viewBox="0 0 20 20" aria-hidden="true" className={cn("size-5", className)} {...props}>
      <path d={`${SLOPES}z`} fill="currentColor" />
      {outlined && (
        <path d={SLOPES} fill="none" className="stroke-border" strokeWidth="1" vectorEffect="non-scaling-stroke" />
      )}
    </svg>
  );
}
