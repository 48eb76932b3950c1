import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";

/** How strong each is, clockwise from the top. */
const SPOKES = [1, 0.8, 0.6, 0.4, 0.2, 0.4, 0.6, 0.8];

export type SpinnerProps = ComponentProps<"svg"> & {
  /** White, for use on a filled ground. */
  isSolid?: boolean;
};

/**
 * Eight spokes that fade one after the other. The picture turns as a whole, by a spoke at a time, which the engine does
 * beside the page: a list of sixty files that are being read would leave it no time if each spoke faded by itself.
 */
export function Spinner({ isSolid = false, className, ...props }: SpinnerProps) {
  return (
    <svg
      role="img"
      aria-label="Loading"
      data-slot="spinner"
      width="16"
      height="16"
      viewBox="0 0 16 16"
      fill="none"
      className={cn("animate-spoke shrink-0", isSolid ? "text-white" : "text-muted-foreground", className)}
      {...props}
    >
      {SPOKES.map((strength, spoke) => (
        <path
          key={spoke}
          d="M8 3.5V1"
          stroke="currentColor"
          strokeWidth="2"
          strokeLinecap="round"
          transform={`rotate(${spoke * 45} 8 8)`}
          opacity={strength}
        />
      ))}
    </svg>
  );
}
