import { Subscribe } from "@tanstack/react-table";
import type { ComponentProps } from "react";
import { TableCheckbox } from "../selection-checkbox";
import { useCellContext } from "../table-contexts";

/** Selects the row. */
export function CheckboxCell(props: ComponentProps<typeof TableCheckbox>) {
  const { row } = useCellContext();
  return (
    <Subscribe
      source={row.table.store}
      selector={() => ({ selected: row.getIsSelected(), position: row.getDisplayIndex() + 1 })}
    >
      {({ selected, position }) => (
        <TableCheckbox
          aria-label={`Select row ${position}`}
          {...props}
          checked={selected}
          disabled={!row.getCanSelect()}
          onCheckedChange={(checked) => row.toggleSelected(checked)}
        />
      )}
    </Subscribe>
  );
}
