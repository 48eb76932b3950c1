import { api } from "@velto/backend/convex/_generated/api";
import { Empty, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { BulletList20 } from "@velto/ui/components/icons/20px/bullet-list";
import { LoadMore } from "@/components/list/load-more";
import { DataTable } from "@/components/table/data-table";
import { useAppTable } from "@/components/table/table-hook";
import { isPendingId } from "@/lib/data/optimistic";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary } from "@/lib/data/preloads";
import { useLiveList } from "@/lib/data/use-live-list";
import { FinancesPage } from "../finances/finances-page";
import { usePickedRecord } from "../finances/use-picked-record";
import { findingsColumns } from "./findings-columns";
import { firstFindings } from "./first-findings";
import { useFindings } from "./use-findings";

export const FindingsPage = preloadable(function FindingsPage({
  params: { loanKey },
}: {
  params: { loanKey: string };
}) {
  return (
    <PreloadBoundary preloads={firstFindings(loanKey)}>
      <FindingsPageClient loanKey={loanKey} />
    </PreloadBoundary>
  );
});

function FindingsPageClient({ loanKey }: { loanKey: string }) {
  const list = useLiveList(api.loanFindings.list, { loanKey });
  const findings = useFindings(list.rows);
  const { pickedId, pick } = usePickedRecord("findingId", findings);
  const table = useAppTable({ columns: findingsColumns, data: findings });
  if (findings.length === 0)
    return (
      <Empty>
        <EmptyHeader>
          <EmptyMedia variant="icon">
            <BulletList20 aria-hidden="true" />
          </EmptyMedia>
          <EmptyTitle>No Findings</EmptyTitle>
          <EmptyDescription>Run findings from the loan actions to see results here.</EmptyDescription>
        </EmptyHeader>
      </Empty>
    );
  return (
    <FinancesPage title="Findings">
      <DataTable
        table={table}
        aria-label="Findings"
        getRowIsActive={({ id }) => id === pickedId}
        onRowClick={({ id }) => !isPendingId(id) && pick(id)}
      />
      {list.hasMore && <LoadMore label="Loading findings" canLoad={list.canLoadMore} onLoad={list.loadMore} />}
    </FinancesPage>
  );
}
