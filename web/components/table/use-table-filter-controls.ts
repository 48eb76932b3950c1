import { type ColumnFiltersState, type ColumnFilter, functionalUpdate, type Updater } from "@tanstack/react-table";
import {
  type ColumnTableFilter,
  type FilterConfig,
  type FilterField,
  type FilterOption,
  getFilterOperators,
  readTableFilter,
} from "./filter-model";
import { useTableContext } from "./table-contexts";

type ContextTable = ReturnType<typeof useTableContext>;
type ContextColumn = ReturnType<ContextTable["getAllLeafColumns"]>[number];

export type FiltersChange = (change: Updater<ColumnTableFilter[]>) => void;

/** Gives each filter a unique id: its own if it has one, otherwise one derived from its column. */
function readFilters(entries: ColumnFiltersState): ColumnTableFilter[] {
  const taken = new Set<string>();
  return entries.flatMap(({ id: columnId, value }: ColumnFilter) => {
    const filter = readTableFilter(value);
    if (!filter) return [];
    const own = (value as { id?: unknown }).id;
    const wanted = typeof own === "string" ? own : columnId;
    let id = wanted;
    for (let count = 2; taken.has(id); count++) id = `${wanted}-${count}`;
    taken.add(id);
    return [{ id, columnId, ...filter }];
  });
}

/** A column's name in the filter and display controls. */
export function getColumnLabel({ id, columnDef: { meta, header } }: ContextColumn): string {
  return meta?.filter?.label ?? (typeof header === "string" ? header : id);
}

/** Options found in the rows, cached as long as the rows stay the same. */
const foundOptions = new WeakMap<object, Map<string, FilterOption[]>>();

function findOptions(table: ContextTable, columnId: string): FilterOption[] {
  const model = table.getCoreRowModel();
  const known = foundOptions.get(model) ?? new Map<string, FilterOption[]>();
  foundOptions.set(model, known);
  const found = known.get(columnId);
  if (found) return found;
  const values = new Set(model.flatRows.map((row) => row.getValue(columnId)));
  const options = [...values].flatMap((value) =>
    typeof value === "string" || typeof value === "number" || typeof value === "boolean"
      ? [{ value, label: String(value) }]
      : [],
  );
  known.set(columnId, options);
  return options;
}

function getOptions(table: ContextTable, columnId: string, config: FilterConfig): readonly FilterOption[] | undefined {
  if (config.type !== "enum") return undefined;
  return config.options ?? (table.options.manualFiltering ? [] : findOptions(table, columnId));
}

/** The table's filters and the filterable fields, in the form that the controls need. */
export function useTableFilterControls(rawFilters: ColumnFiltersState): {
  filters: ColumnTableFilter[];
  fields: FilterField[];
  /** Fields that have no filter yet. */
  availableFields: FilterField[];
  onFiltersChange: FiltersChange;
} {
  const table = useTableContext();
  const filters = readFilters(rawFilters);
  const fields = table.getAllLeafColumns().flatMap((column): FilterField[] => {
    const config = column.columnDef.meta?.filter;
    if (!config) return [];
    const options = getOptions(table, column.id, config);
    return [
      { ...config, id: column.id, label: getColumnLabel(column), operators: getFilterOperators(config), options },
    ];
  });
  return {
    filters,
    fields,
    availableFields: fields.filter(({ id }) => !filters.some(({ columnId }) => columnId === id)),
    onFiltersChange: (change) =>
      table.setColumnFilters((entries) =>
        functionalUpdate(change, readFilters(entries)).map(({ columnId, ...value }) => ({
          id: columnId,
          value,
        })),
      ),
  };
}
