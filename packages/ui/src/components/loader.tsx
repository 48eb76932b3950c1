import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import { Orb } from "./orb";

export type LoaderProps = ComponentProps<"span"> & {
  /** Side of the glyph in pixels. */
  size?: number;
};

/** Shows that work is under way, in the colour of the text around it. */
export function Loader({ className, size = 20, ...props }: LoaderProps) {
  return (
    <span className={cn("inline-flex cursor-default items-center justify-center select-none", className)} {...props}>
      <Orb variant="C2" label="Loading…" size={size} style={{ color: "inherit" }} />
    </span>
  );
}
