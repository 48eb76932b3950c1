import { api } from "@velto/backend/convex/_generated/api";
import { useMemo } from "react";
import { DataTable } from "@/components/table/data-table";
import { useAppTable } from "@/components/table/table-hook";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";
import { loanRoute } from "@/lib/names/loan-route";
import { FinancesPage, NoRecords } from "../finances/finances-page";
import { usePickedRecord } from "../finances/use-picked-record";
import { openAddProperty } from "./open-property-dialogs";
import type { Property } from "./property-caches";
import { propertyColumns } from "./property-columns";

export const RealEstatePage = preloadable(function RealEstatePage({ params }: { params: { loanKey: string } }) {
  const route = loanRoute(params.loanKey);
  return (
    <PreloadBoundary preloads={[queryPreload(api.loanProperties.list, route), queryPreload(api.loans.get, route)]}>
      <RealEstatePageClient />
    </PreloadBoundary>
  );
});

function RealEstatePageClient() {
  const { _id: loanId, subjectPropertyId } = useFastQuery(api.loans.get);
  const properties: Property[] = useFastQuery(api.loanProperties.list);
  const { pickedId, pick } = usePickedRecord("propertyId", properties);
  const rows = useMemo(
    () => properties.map((property) => ({ ...property, isSubjectProperty: property._id === subjectPropertyId })),
    [properties, subjectPropertyId],
  );
  const table = useAppTable({ columns: propertyColumns, data: rows });

  const add = () => openAddProperty({ loanId, onCreated: pick });
  if (rows.length === 0)
    return (
      <NoRecords title="No Real Estate" description="Add a property to this loan." action="Add Property" onAdd={add} />
    );
  return (
    <FinancesPage title="Real Estate" noun="property" onAdd={add}>
      <DataTable
        table={table}
        aria-label="Real Estate"
        getRowIsActive={({ id }) => id === pickedId}
        onRowClick={({ id, original }) => !original.isPending && pick(id)}
      />
    </FinancesPage>
  );
}
