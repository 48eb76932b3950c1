import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyHeader, EmptyTitle } from "@velto/ui/components/empty";
import { useQueryState } from "nuqs";
import { useLoanDisplay } from "@/app/pipeline/list/use-loan-filter-table";
import { useLoanListNow } from "@/app/pipeline/list/use-loan-list-now";
import { useLoanViews } from "./use-loan-views";
import { useFastQuery } from "@/lib/data/queries";
import { loanListRequest } from "@/app/pipeline/list/list-request";
import { getEffectiveLoanViewFilters, type SavedLoanView } from "./saved-views";
import { getLoanViewsPath, type LoanListScope } from "@/app/pipeline/list/scope";
import { loanFiltersParser } from "@/app/pipeline/list/search-params";
import { Link } from "@/lib/navigation/link";
import { LoansList } from "@/app/pipeline/list/loans-list";

interface SavedLoanViewClientProps extends LoanListScope {
  id: string;
}

export function SavedLoanViewClient({ id, teamIdentifier, workspace }: SavedLoanViewClientProps) {
  const view = useFastQuery(api.views.get, { id });
  const isListed = useLoanViews({ teamIdentifier, workspace }).some(({ _id }) => _id === view?._id);
  if (!view || !isListed) return <ViewUnavailable href={getLoanViewsPath(teamIdentifier, workspace)} />;
  return <SavedViewLoans view={view} workspace={workspace} />;
}

/** Stands where an address names a view that the member can't open here. */
function ViewUnavailable({ href }: { href: string }) {
  return (
    <Empty>
      <EmptyHeader>
        <EmptyTitle>View Unavailable</EmptyTitle>
      </EmptyHeader>
      <EmptyContent>
        <Button variant="outline" render={<Link href={href} />}>
          Open Loans
        </Button>
      </EmptyContent>
    </Empty>
  );
}

/** The loans of a view, narrowed further by the filters of its address. */
function SavedViewLoans({ view, workspace }: { view: SavedLoanView; workspace?: boolean }) {
  const [filters] = useQueryState("filters", loanFiltersParser);
  const { display } = useLoanDisplay(view, "all");
  const nowTimestamp = useLoanListNow(view.loanView ?? "all");
  const request = {
    ...loanListRequest({
      view: "all",
      filters: getEffectiveLoanViewFilters(view, filters),
      display,
      nowTimestamp,
      scope: { workspace },
    }),
    viewId: view._id,
    replaceViewFilters: true as const,
  };
  return (
    <LoansList
      request={request}
      groupBy={display.groupBy}
      emptyTitle="No Matching Loans"
      emptyDescription="Try changing this view’s filters."
    />
  );
}
