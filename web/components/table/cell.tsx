// The rows share the tracks of one grid, which native table elements can't do.

import { cn } from "@velto/ui/lib/parts/cn";
import { TableColumn, type TableColumnProps } from "./column";
import { useCellContext } from "./table-contexts";

/** The frame of a cell, aligned like its column. */
export function TableCell({ className, ...props }: Omit<TableColumnProps, "align">) {
  const { align } = useCellContext().column.columnDef.meta ?? {};
  return (
    <TableColumn
      {...props}
      role="cell"
      data-slot="table-cell"
      align={align}
      className={cn("min-h-10 py-1.5 text-sm *:min-w-0", className)}
    />
  );
}
