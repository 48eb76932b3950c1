import { api } from "@velto/backend/convex/_generated/api";
import { type LoanTableDisplay, loanSortFields, parseLoanTableDisplay } from "@velto/loan/views/display";
import { parseLoanFilters } from "@velto/loan/views/filters";
import { defaultLoanTableDisplay, type LoanListView } from "@velto/loan/views/views";
import { type ColumnFiltersState, functionalUpdate, type SortingState } from "@tanstack/react-table";
import { useQueryState } from "nuqs";
import { useMemo } from "react";
import { createLoanFilterColumns } from "./loan-filter-columns";
import { useAppTable } from "@/components/table/table-hook";
import { useFastQuery } from "@/lib/data/queries";
import { useMemberNames } from "@/lib/names/use-member-names";
import type { LoanRow } from "@/lib/records/loan-lists";
import type { SavedLoanView } from "@/app/pipeline/views/saved-views";
import { getLoanListContext } from "./scope";
import { loanDisplayParser, loanFiltersParser } from "./search-params";
import { usePathname } from "@/lib/navigation/router-context";

const NO_ROWS: LoanRow[] = [];

/** The display in force on a list, and whether it was chosen in the address. */
export function useLoanDisplay(view: SavedLoanView | undefined, source: LoanListView) {
  const [chosen, setDisplay] = useQueryState("display", loanDisplayParser);
  const display = chosen ?? view?.displayOptions.table ?? defaultLoanTableDisplay(view?.loanView ?? source);
  return { display, isChosen: chosen !== null, setDisplay };
}

/**
 * The controls of a loan list: a table without rows, whose filters, grouping and order stand in the address. Whatever
 * would not be valid there changes nothing.
 */
export function useLoanFilterTable(view?: SavedLoanView, sourceView?: LoanListView) {
  const members = useFastQuery(api.organizationMemberships.list, {});
  const leadSources = useFastQuery(api.leadProviders.list, {});
  const nameOf = useMemberNames();
  const context = getLoanListContext(usePathname());
  const [filters, setFilters] = useQueryState("filters", loanFiltersParser);
  const { display, setDisplay } = useLoanDisplay(view, sourceView ?? context.view);

  const legacyStatus = filters.some(({ field }) => field === "status");
  const columns = useMemo(
    () => createLoanFilterColumns({ members, leadSources, nameOf, legacyStatus }),
    [members, leadSources, nameOf, legacyStatus],
  );
  const columnFilters: ColumnFiltersState = filters.map(({ field, ...value }) => ({ id: field, value }));
  const grouping = display.groupBy === "none" ? [] : [display.groupBy];
  const sorting: SortingState = [{ id: display.orderBy, desc: display.direction === "desc" }];

  const changeDisplay = (next: { [Key in keyof LoanTableDisplay]: string }) => {
    const valid = parseLoanTableDisplay(next);
    if (valid) void setDisplay(valid);
  };
  return useAppTable({
    columns,
    data: NO_ROWS,
    manualFiltering: true,
    manualGrouping: true,
    manualSorting: true,
    // The menus keep their order, whichever field groups the loans.
    groupedColumnMode: false,
    state: { columnFilters, grouping, sorting },
    onColumnFiltersChange: (change) => {
      const next = functionalUpdate(change, columnFilters).map(({ id, value }) => ({
        id,
        field: id,
        ...(value as object),
      }));
      const valid = parseLoanFilters(next);
      if (valid) void setFilters(valid);
    },
    onGroupingChange: (change) => {
      const [groupBy = "none"] = functionalUpdate(change, grouping);
      const orders: readonly string[] = loanSortFields(groupBy as LoanTableDisplay["groupBy"]);
      changeDisplay({ ...display, groupBy, orderBy: orders.includes(display.orderBy) ? display.orderBy : orders[0]! });
    },
    onSortingChange: (change) => {
      const [order] = functionalUpdate(change, sorting);
      if (order) changeDisplay({ ...display, orderBy: order.id, direction: order.desc ? "desc" : "asc" });
    },
  });
}
