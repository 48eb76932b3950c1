import { type ColumnFiltersState, functionalUpdate, type SortingState } from "@tanstack/react-table";
import { parseAsJson, useQueryStates } from "nuqs";
import { NuqsAdapter } from "nuqs/adapters/react";
import { useMemo, useState } from "react";
import { z } from "zod";
import { DataTable } from "@/components/table/data-table";
import { useAppTable } from "@/components/table/table-hook";
import { createLoanColumns } from "../loan-columns";
import { sampleLoans } from "../sample-loans";
import type { GallerySection } from "../section";

const FILTERS: ColumnFiltersState = [
  { id: "stage", value: { operator: "is_any_of", values: ["Processing", "Underwriting", "Retired Stage"] } },
  { id: "borrower", value: { operator: "contains", values: ["a"] } },
];
const ORDER: SortingState = [{ id: "amount", desc: true }];

const filtersInAddress = parseAsJson(z.array(z.object({ id: z.string(), value: z.unknown() })));
const orderInAddress = parseAsJson(z.array(z.object({ id: z.string(), desc: z.boolean() })));

function Pipeline() {
  const [loans, setLoans] = useState(() => sampleLoans(5000));
  const [openId, setOpenId] = useState("");
  const [{ filters, order }, setView] = useQueryStates({
    filters: filtersInAddress.withDefault(FILTERS),
    order: orderInAddress.withDefault(ORDER),
  });
  const columns = useMemo(
    () =>
      createLoanColumns(({ _id }, officer) =>
        setLoans((current) => current.map((loan) => (loan._id === _id ? { ...loan, officer } : loan))),
      ),
    [],
  );
  const table = useAppTable({
    columns,
    data: loans,
    state: { columnFilters: filters, sorting: order },
    onColumnFiltersChange: (change) => void setView((view) => ({ filters: functionalUpdate(change, view.filters) })),
    onSortingChange: (change) => void setView((view) => ({ order: functionalUpdate(change, view.order) })),
  });
  return (
    <table.AppTable>
      <div className="flex h-[calc(100dvh-3rem)] flex-col gap-3">
        <div className="flex items-center gap-2">
          <h1 className="me-auto text-base font-semibold">Pipeline</h1>
          <table.FilterButton />
          <table.DisplayButton onReset={() => void setView({ order: null })} />
        </div>
        <table.FilterRow />
        <DataTable
          table={table}
          aria-label="Loans"
          getRowIsActive={(row) => row.id === openId}
          onRowClick={(row) => setOpenId(row.id)}
        />
      </div>
    </table.AppTable>
  );
}

/** Filters and order live in the address, as on the program's own lists. */
function AddressedPipeline() {
  return (
    <NuqsAdapter>
      <Pipeline />
    </NuqsAdapter>
  );
}

export const section: GallerySection = { title: "Data Table", group: "Tables", Component: AddressedPipeline };
