import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";

/** Says what to type instead of a text that can't be read. Nothing without content. */
export function Refusal({ className, children, ...props }: ComponentProps<"p">) {
  if (!children) return null;
  return (
    <p
      role="alert"
      data-slot="refusal"
      className={cn("text-xs text-pretty text-destructive-foreground", className)}
      {...props}
    >
      {children}
    </p>
  );
}
