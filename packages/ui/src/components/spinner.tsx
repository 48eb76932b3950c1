import type { ComponentProps } from "react";
import { cn } from "../lib/cn";

const SPOKES = [0, 1, 2, 3, 4, 5, 6, 7];

export type SpinnerProps = ComponentProps<"svg"> & {
  /** White, for use on a filled ground. */
  isSolid?: boolean;
};

/** Eight spokes that fade one after the other. */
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
      className={cn("shrink-0", isSolid ? "text-white" : "text-muted-foreground", className)}
      {...props}
    >
      {SPOKES.map((spoke) => (
        <path
          key={spoke}
          d="M8 3.5V1"
          stroke="currentColor"
          strokeWidth="2"
          strokeLinecap="round"
          transform={`rotate(${spoke * 45} 8 8)`}
          className="animate-spoke"
          style={{ animationDelay: `${(spoke - 8) / 8}s` }}
        />
      ))}
    </svg>
  );
}
