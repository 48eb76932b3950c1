import { type Column, type Row, Subscribe } from "@tanstack/react-table";
import { type ComponentProps, type KeyboardEvent, memo, type MouseEvent, type ReactNode } from "react";
import { TableCell } from "./cell";
import { Table } from "./grid";
import { TableHeader } from "./header";
import { TableRow } from "./row";
import { RowWindow, type WindowedRowProps } from "./row-window";
import { Body, Head, TableEmpty } from "./sections";
import type { AppFeatures, TableDocument } from "./table-contexts";
import type { AppTable } from "./table-hook";

/** About as many rows as a window shows, including those rendered beyond its edges. */
const MOST_DRAWN_ROWS = 50;

type AppRow<Data extends TableDocument> = Row<AppFeatures, Data>;
type ActivationEvent = MouseEvent<HTMLDivElement> | KeyboardEvent<HTMLDivElement>;

export type DataTableProps<Data extends TableDocument> = Omit<ComponentProps<"div">, "children"> & {
  table: AppTable<Data>;
  /** Shown when there are no rows. */
  emptyState?: ReactNode;
  /** Marks the row that is open elsewhere, such as in the inspector. */
  getRowIsActive?: (row: AppRow<Data>) => boolean;
  /** Without this callback rows can't be focused or opened. */
  onRowClick?: (row: AppRow<Data>, event: ActivationEvent) => void;
  onRowHover?: (row: AppRow<Data>) => void;
};

/** The standard rendering of a table: headers, then its rows. */
export function DataTable<Data extends TableDocument>({
  table,
  emptyState = "No results.",
  getRowIsActive,
  onRowClick,
  onRowHover,
  ...props
}: DataTableProps<Data>) {
  const { AppTable: Provider, AppHeader, AppCell } = table;
  return (
    <Provider>
      <table.Subscribe
        selector={({ columnFilters, sorting }) => ({
          columns: table.getVisibleLeafColumns(),
          headerGroups: table.getHeaderGroups(),
          rows: table.getRowModel().rows,
          view: JSON.stringify([columnFilters, sorting]),
        })}
      >
        {({ columns, headerGroups, rows, view }) => {
          const isWindowed = rows.length > MOST_DRAWN_ROWS;
          const drawRow = (row: AppRow<Data>, windowed?: WindowedRowProps) => (
            <DataRow
              key={row.id}
              {...{ row, columns, AppCell, onRowClick, onRowHover, windowed }}
              active={getRowIsActive?.(row) ?? false}
            />
          );
          return (
            <Table
              holdTracks={isWindowed}
              aria-rowcount={isWindowed ? rows.length + headerGroups.length : undefined}
              {...props}
            >
              {headerGroups.map((group) => (
                <Head key={group.id}>
                  {group.headers.map((header) => (
                    <AppHeader key={header.id} header={header}>
                      {({ FlexRender }) => (
                        <TableHeader>
                          <FlexRender />
                        </TableHeader>
                      )}
                    </AppHeader>
                  ))}
                </Head>
              ))}
              <Body>
                {rows.length === 0 && <TableEmpty>{emptyState}</TableEmpty>}
                {isWindowed ? (
                  <RowWindow rows={rows} view={view}>
                    {drawRow}
                  </RowWindow>
                ) : (
                  rows.map((row) => drawRow(row))
                )}
              </Body>
            </Table>
          );
        }}
      </table.Subscribe>
    </Provider>
  );
}

type DataRowProps<Data extends TableDocument> = {
  row: AppRow<Data>;
  /** Passed so that the memoised row renders again when its columns change. */
  columns: readonly Column<AppFeatures, Data>[];
  active: boolean;
  AppCell: AppTable<Data>["AppCell"];
  onRowClick: DataTableProps<Data>["onRowClick"];
  onRowHover: DataTableProps<Data>["onRowHover"];
  windowed: WindowedRowProps | undefined;
};

const DataRow = memo(
  function DataRow<Data extends TableDocument>({
    row,
    columns,
    active,
    AppCell,
    onRowClick,
    onRowHover,
    windowed,
  }: DataRowProps<Data>) {
    const cells = cellsOf(row, columns).map((cell) => (
      <AppCell key={cell.id} cell={cell}>
        {({ FlexRender }) => (
          <TableCell>
            <FlexRender />
          </TableCell>
        )}
      </AppCell>
    ));
    return (
      <Subscribe source={row.table.atoms.rowSelection} selector={() => row.getIsSelected()}>
        {(selected) => (
          <TableRow
            {...windowed}
            active={active}
            selected={selected}
            onActivate={onRowClick && ((event) => onRowClick(row, event))}
            onHover={onRowHover && (() => onRowHover(row))}
          >
            {cells}
          </TableRow>
        )}
      </Subscribe>
    );
  },
  (previous, next) =>
    previous.windowed?.["data-index"] === next.windowed?.["data-index"] &&
    previous.row === next.row &&
    previous.columns === next.columns &&
    previous.active === next.active &&
    previous.onRowClick === next.onRowClick &&
    previous.onRowHover === next.onRowHover,
) as <Data extends TableDocument>(props: DataRowProps<Data>) => ReactNode;

/** `_columns` is only there so that a change of the columns renders the cells again. */
function cellsOf<Data extends TableDocument>(row: AppRow<Data>, _columns: readonly Column<AppFeatures, Data>[]) {
  return row.getVisibleCells();
}
