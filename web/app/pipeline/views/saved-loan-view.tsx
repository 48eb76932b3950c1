import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { LoansListSkeleton } from "@/app/pipeline/list/loans-list-skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { firstLoanPage, loanListRequest } from "@/app/pipeline/list/list-request";
import type { LoanListScope } from "@/app/pipeline/list/scope";
import { getActiveLoanFilters, myLoansSearchParamsCache } from "@/app/pipeline/list/search-params";
import type { SearchRecord } from "@/lib/navigation/location";
import { SavedLoanViewClient } from "./saved-loan-view-client";

interface SavedLoanViewProps extends LoanListScope {
  id: string;
  searchParams: SearchRecord;
}

/** The page of one saved view, inside the list that it belongs to. */
export const SavedLoanView = preloadable(function SavedLoanView({ id, searchParams, ...scope }: SavedLoanViewProps) {
  const { filters, display } = myLoansSearchParamsCache.parse(searchParams);
  const request = {
    ...loanListRequest({
      view: "all",
      filters: getActiveLoanFilters(filters),
      display,
      // The view names its team itself.
      scope: { workspace: scope.workspace },
    }),
    viewId: id,
  };
  return (
    <PreloadBoundary
      preloads={[queryPreload(api.views.get, { id }), queryPreload(api.loans.list, firstLoanPage(request))]}
    >
      <Suspense fallback={<LoansListSkeleton />}>
        <SavedLoanViewClient key={id} id={id} {...scope} />
      </Suspense>
    </PreloadBoundary>
  );
});
