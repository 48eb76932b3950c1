import { api } from "@velto/backend/convex/_generated/api";
import { RETIRED_STATUS_FILTER } from "@velto/loan/views/filters";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "@velto/ui/components/empty";
import { useQueryState } from "nuqs";
import { useLoanDisplay } from "@/app/pipeline/list/use-loan-filter-table";
import { useLoanListNow } from "@/app/pipeline/list/use-loan-list-now";
import { useNewViewHref } from "./use-new-view-href";
import { useLoanViews } from "./use-loan-views";
import { useFastQuery } from "@/lib/data/queries";
import { loanListRequest } from "@/app/pipeline/list/list-request";
import { getEffectiveLoanViewFilters, type SavedLoanView } from "./saved-views";
import { getLoanViewsPath, type LoanListScope } from "@/app/pipeline/list/scope";
import { loanFiltersParser } from "@/app/pipeline/list/search-params";
import { Link } from "@/lib/navigation/link";
import { LoansList } from "@/app/pipeline/list/loans-list";
import { Unavailable } from "./unavailable";

interface SavedLoanViewClientProps extends LoanListScope {
  id: string;
}

export function SavedLoanViewClient({ id, teamIdentifier, workspace }: SavedLoanViewClientProps) {
  const view = useFastQuery(api.views.get, { id });
  const isListed = useLoanViews({ teamIdentifier, workspace }).some(({ _id }) => _id === view?._id);
  if (!view || !isListed)
    return <Unavailable title="View Unavailable" href={getLoanViewsPath(teamIdentifier, workspace)} />;
  const isRetired = getEffectiveLoanViewFilters(view, []).some(({ field }) => field === "status");
  return isRetired ? <RetiredView view={view} /> : <SavedViewLoans view={view} workspace={workspace} />;
}

/**
 * The backend refuses views that still have a filter on the retired status. Their filters can't be changed, so the member
 * goes on from the others.
 */
function RetiredView({ view }: { view: SavedLoanView }) {
  return (
    <Empty role="alert">
      <EmptyHeader>
        <EmptyTitle>Couldn't Show Loans</EmptyTitle>
        <EmptyDescription>{RETIRED_STATUS_FILTER}</EmptyDescription>
      </EmptyHeader>
      <EmptyContent>
        <Button variant="outline" render={<Link href={useNewViewHref(view)} />}>
          Replace View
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
