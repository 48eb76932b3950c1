import { createTableHook, type RowData } from "@tanstack/react-table";
import { TableCell } from "./cell";
import { CellAction } from "./cells/cell-action";
import { CheckboxCell } from "./cells/checkbox-cell";
import { ComboboxCell } from "./cells/combobox-cell";
import { TextCell } from "./cells/text-cell";
import { DisplayButton } from "./display-button";
import { FilterButton } from "./filter-button";
import { FilterRow } from "./filter-row";
import { Table } from "./grid";
import { TableHeader } from "./header";
import { TableRow } from "./row";
import { Body, Head, TableEmpty } from "./sections";
import { cellContext, features, headerContext, tableContext, type TableDocument } from "./table-contexts";

/** All tables of the workspace are created here, with one configuration and one set of parts. */
export const tableHook = createTableHook({
  features,
  tableContext,
  cellContext,
  headerContext,
  // Pages load further rows from the backend.
  manualPagination: true,
  getRowId: (row: TableDocument) => row._id,
  defaultColumn: { cell: () => <TextCell /> },
  tableComponents: {
    Body,
    Cell: TableCell,
    DisplayButton,
    Empty: TableEmpty,
    FilterButton,
    FilterRow,
    Head,
    Row: TableRow,
    Table,
    TableHeader,
  },
  cellComponents: { CellAction, CheckboxCell, ComboboxCell, TextCell },
});

export const { useAppTable, useTableContext, useCellContext, useHeaderContext } = tableHook;

/** The result of `useAppTable`, whichever state its caller follows. */
export type AppTable<Data extends RowData> = ReturnType<typeof useAppTable<Data, unknown>>;
