import { api } from "@velto/backend/convex/_generated/api";
import { DataTable } from "@/components/table/data-table";
import { useAppTable } from "@/components/table/table-hook";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { followLink } from "@/lib/navigation/location";
import { FinancesPage, NoRecords } from "../finances/finances-page";
import { type CreditRequest, pendingCreditRequests } from "../pending/pending-requests";
import { creditColumns } from "./credit-columns";
import { openPullCredit } from "./open-pull-credit";

interface LoanPageProps {
  params: { loanKey: string };
}

export const CreditPage = preloadable(function CreditPage({ params: { loanKey } }: LoanPageProps) {
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.loanCreditRequests.list, { loanKey }),
        queryPreload(api.loanCreditRequests.options, { loanKey }),
      ]}
    >
      <CreditPageClient loanKey={loanKey} />
    </PreloadBoundary>
  );
});

function CreditPageClient({ loanKey }: { loanKey: string }) {
  const { requests, activeRequestIds } = useFastQuery(api.loanCreditRequests.list);
  const { loan, people } = useFastQuery(api.loans.workspace, { loanKey });
  const rows = pendingCreditRequests.useRows(requests, ({ loanId }) => loanId === loan._id);
  const openReport = useSave(api.loanCreditRequests.openReport, {
    title: "Couldn't Open Credit Report",
    advice: "Try again.",
  });
  const data = rows.map((request) => ({
    ...request,
    isActive: activeRequestIds.includes(request._id),
    hasFormer: request.borrowerIds.some((id) => people.every(({ _id }) => _id !== id)),
  }));
  const table = useAppTable({ columns: creditColumns, data });
  const pullCredit = () => openPullCredit({ loanKey });
  const showReport = async ({ _id: creditRequestId, pdfUrl }: CreditRequest) => {
    // The system's browser has no session: it gets an address that soon ends.
    const url = pdfUrl && (await openReport({ loanKey, creditRequestId }));
    if (url) followLink(url);
  };

  if (rows.length === 0)
    return (
      <NoRecords
        title="No Credit Requests"
        description="Pull credit to add a report to this loan."
        action="Pull Credit"
        onAdd={pullCredit}
      />
    );
  return (
    <FinancesPage title="Credit Reports" noun="credit report" onAdd={pullCredit}>
      <DataTable table={table} aria-label="Credit Reports" onRowClick={({ original }) => void showReport(original)} />
    </FinancesPage>
  );
}

export const CreditRequestPage = preloadable(() => <h1 className="px-5 pt-5 text-lg font-semibold">Credit Page</h1>);
