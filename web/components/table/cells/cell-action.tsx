import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps } from "react";

/**
 * Wraps a control in a cell and keeps clicks from the row. A disabled control gets no click events itself, so a click
 * on it would open the row without this wrapper.
 */
export function CellAction({ onClick, className, ...props }: ComponentProps<"div">) {
  return (
    // The control inside takes the keyboard.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
    <div
      data-slot="table-cell-action"
      className={cn("flex min-w-0 items-center", className)}
      onClick={(event) => {
        event.stopPropagation();
        onClick?.(event);
      }}
      {...props}
    />
  );
}
