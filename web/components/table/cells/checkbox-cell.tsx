import { Subscribe } from "@tanstack/react-table";
import type { ComponentProps } from "react";
import { TableCheckbox } from "../selection-checkbox";
import { useCellContext } from "../table-contexts";

/** Selects the row. */
export function CheckboxCell(props: ComponentProps<typeof TableCheckbox>) {
  const { row } = useCellContext();
  return (
    <Subscribe source={row.table.atoms.rowSelection} selector={() => row.getIsSelected()}>
      {(selected) => (
        <TableCheckbox
          aria-label={`Select row ${row.index + 1}`}
          {...props}
          checked={selected}
          disabled={!row.getCanSelect()}
          onCheckedChange={(checked) => row.toggleSelected(checked)}
        />
      )}
    </Subscribe>
  );
}
