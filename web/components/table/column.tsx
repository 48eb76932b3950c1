import { cn } from "@velto/ui/lib/parts/cn";
import type { ComponentProps } from "react";
import { preloadable } from "@/lib/data/preloadable";
import type { ColumnAlign } from "./column-layout";

export type TableColumnProps = ComponentProps<"div"> & { align?: ColumnAlign };

/** Padding and alignment shared by a column's header and cells, so that they line up. */
export const TableColumn = preloadable(function TableColumn({ align = "left", className, ...props }: TableColumnProps) {
  return (
    <div
      data-align={align}
      className={cn(
        "flex min-w-0 items-center gap-2 px-3 data-[align=center]:justify-center data-[align=center]:text-center data-[align=right]:justify-end data-[align=right]:text-right [&_svg]:shrink-0",
        className,
      )}
      {...props}
    />
  );
});
