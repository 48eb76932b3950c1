import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps } from "react";

/**
 * Around a control in a cell. It is this wrapper that keeps clicks from the row, so that one on a disabled control,
 * which the control never hears of, doesn't open the row either.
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
