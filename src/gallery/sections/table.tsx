import { useMemo, useState } from "react";
import { DataTable } from "@/components/table/data-table";
import { useAppTable } from "@/components/table/table-hook";
import { createLoanColumns } from "../loan-columns";
import { sampleLoans } from "../sample-loans";
import type { GallerySection } from "../section";

const FILTERS = [
  { id: "stage", value: { operator: "is_any_of", values: ["Processing", "Underwriting", "Retired Stage"] } },
  { id: "borrower", value: { operator: "contains", values: ["a"] } },
];

function LoanTable() {
  const [loans, setLoans] = useState(() => sampleLoans(5000));
  const [openId, setOpenId] = useState("");
  const columns = useMemo(
    () =>
      createLoanColumns(({ _id }, officer) =>
        setLoans((current) => current.map((loan) => (loan._id === _id ? { ...loan, officer } : loan))),
      ),
    [],
  );
  const table = useAppTable({ columns, data: loans, initialState: { columnFilters: FILTERS } });
  return (
    <table.AppTable>
      <div className="flex h-[calc(100dvh-3rem)] flex-col gap-3">
        <div className="flex items-center gap-2">
          <h1 className="me-auto text-base font-semibold">Pipeline</h1>
          <table.FilterButton />
          <table.DisplayButton onReset={() => table.resetSorting()} />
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

export const section: GallerySection = { title: "Data Table", group: "Tables", Component: LoanTable };
