import { api } from "@velto/backend/convex/_generated/api";
import type { LoanRoute } from "@velto/loan/loan-key";
import { LoadMore } from "@/components/list/load-more";
import { DataTable } from "@/components/table/data-table";
import { useAppTable } from "@/components/table/table-hook";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";
import { useLiveList } from "@/lib/data/use-live-list";
import { loanRoute } from "@/lib/names/loan-route";
import { FinancesPage, NoRecords } from "../finances/finances-page";
import { usePickedRecord } from "../finances/use-picked-record";
import type { Asset } from "./asset-caches";
import { assetColumns } from "./asset-columns";
import { firstAssets } from "./first-assets";
import { openAddAsset } from "./open-add-asset";

export const AssetsPage = preloadable(function AssetsPage({ params }: { params: { loanKey: string } }) {
  const route = loanRoute(params.loanKey);
  return (
    <PreloadBoundary
      preloads={[firstAssets(route), queryPreload(api.loans.get, route), queryPreload(api.loans.people, route)]}
    >
      <AssetsPageClient {...route} />
    </PreloadBoundary>
  );
});

function AssetsPageClient({ loanNumber, teamIdentifier }: LoanRoute) {
  const loan = useFastQuery(api.loans.get);
  const borrowers = useFastQuery(api.loans.people).filter(({ borrower }) => borrower);
  const owner = borrowers.find(({ contactId }) => contactId && contactId === loan.primaryContactId) ?? borrowers[0];
  const list = useLiveList(api.loanAssets.list, { loanNumber, teamIdentifier });
  const assets: Asset[] = list.rows;
  const { pickedId, pick } = usePickedRecord("assetId", assets);
  const table = useAppTable({ columns: assetColumns, data: assets });

  const add = () => {
    if (owner)
      openAddAsset({ loanId: loan._id, borrowerIds: [owner._id], loanNumber, teamIdentifier, onCreated: pick });
  };
  if (assets.length === 0)
    return (
      <NoRecords
        title="No Assets"
        description={owner ? "Add an asset to this loan." : "Add a borrower before adding assets."}
        action="Add Asset"
        canAdd={owner !== undefined}
        onAdd={add}
      />
    );
  return (
    <FinancesPage title="Assets" noun="asset" canAdd={owner !== undefined} onAdd={add}>
      <DataTable
        table={table}
        aria-label="Assets"
        getRowIsActive={({ id }) => id === pickedId}
        onRowClick={({ id, original }) => !original.isPending && pick(id)}
      />
      {list.hasMore && <LoadMore label="Loading assets" canLoad={list.canLoadMore} onLoad={list.loadMore} />}
    </FinancesPage>
  );
}
