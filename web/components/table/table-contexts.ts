import {
  aggregationFn_mean,
  aggregationFn_median,
  aggregationFn_sum,
  columnFilteringFeature,
  columnGroupingFeature,
  columnVisibilityFeature,
  createExpandedRowModel,
  createFilteredRowModel,
  createGroupedRowModel,
  createPaginatedRowModel,
  createSortedRowModel,
  createTableHookContexts,
  filterFn_includesString,
  filterFn_inNumberRange,
  metaHelper,
  type Row,
  rowAggregationFeature,
  type RowData,
  rowExpandingFeature,
  rowPaginationFeature,
  rowSelectionFeature,
  rowSortingFeature,
  sortFn_alphanumeric,
  sortFn_text,
  tableFeatures,
  type TableFeatures,
} from "@tanstack/react-table";
import type { ColumnLayoutMeta } from "./column-layout";
import { matchesTableFilter, readTableFilter } from "./filter-model";

/** Tests a row against the column's filter. */
function predicate<Features extends TableFeatures, Data extends RowData>(
  row: Row<Features, Data>,
  columnId: string,
  filter: unknown,
): boolean {
  return matchesTableFilter(row.getValue(columnId), readTableFilter(filter));
}

export const features = tableFeatures({
  columnFilteringFeature,
  columnGroupingFeature,
  columnVisibilityFeature,
  rowAggregationFeature,
  rowExpandingFeature,
  rowPaginationFeature,
  rowSelectionFeature,
  rowSortingFeature,
  filteredRowModel: createFilteredRowModel(),
  groupedRowModel: createGroupedRowModel(),
  sortedRowModel: createSortedRowModel(),
  expandedRowModel: createExpandedRowModel(),
  paginatedRowModel: createPaginatedRowModel(),
  aggregationFns: { mean: aggregationFn_mean, median: aggregationFn_median, sum: aggregationFn_sum },
  filterFns: { includesString: filterFn_includesString, inNumberRange: filterFn_inNumberRange, predicate },
  sortFns: { alphanumeric: sortFn_alphanumeric, text: sortFn_text },
  columnMeta: metaHelper<ColumnLayoutMeta>(),
});

export type AppFeatures = typeof features;

/** Every row is a document of the backend. */
export type TableDocument = { _id: string };

// In a file of its own, because the table factory imports the parts, and these import the contexts.
export const { tableContext, cellContext, headerContext, useTableContext, useCellContext, useHeaderContext } =
  createTableHookContexts<AppFeatures>();
