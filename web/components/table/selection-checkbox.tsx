import { Checkbox } from "@velto/ui/components/checkbox";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps } from "react";

/** A row's checkbox, visible only while the row is under the pointer or has the focus. */
export function TableCheckbox({ className, ...props }: ComponentProps<typeof Checkbox>) {
  return (
    <Checkbox
      className={cn(
        "opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100 data-checked:opacity-100 data-indeterminate:opacity-100 [@media(hover:none)]:opacity-100",
        className,
      )}
      {...props}
    />
  );
}
