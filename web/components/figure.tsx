import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps } from "react";

/** An amount, score or percentage, in digits of equal width that can be compared at a glance. */
export const Figure = ({ className, ...props }: ComponentProps<"span">) => (
  <span className={cn("font-mono text-sm tabular-nums", className)} {...props} />
);
