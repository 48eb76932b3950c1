import { api } from "@velto/backend/convex/_generated/api";
import { defaultLoanTableDisplay } from "@velto/loan/views/views";
import { Suspense } from "react";
import type { LoanPageProps } from "./loan-list-page";
import { NewLoanViewButton } from "@/app/pipeline/views/new-loan-view-button";
import { LoansListSkeleton } from "@/app/pipeline/list/loans-list-skeleton";
import { TopBarItem } from "@/app/frame/top-bar/top-bar";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { firstLoanPage, loanListRequest } from "@/app/pipeline/list/list-request";
import { loanPreviewScope, newLoanViewSearchParamsCache } from "@/app/pipeline/views/new-view-params";
import { getActiveLoanFilters } from "@/app/pipeline/list/search-params";
import { NewWorkspaceViewClient } from "./new-workspace-view-client";
import { WorkspaceViewsClient } from "./workspace-views-client";

/** The saved views of the whole organisation. */
export const WorkspaceViewsPage = preloadable(function WorkspaceViewsPage() {
  return (
    <PreloadBoundary preloads={[queryPreload(api.views.listAvailable, { workspace: true })]}>
      <WorkspaceViewsClient />
    </PreloadBoundary>
  );
});

/** Stands in the top bar of the views. */
export const WorkspaceViewsCrumbsPage = preloadable(function WorkspaceViewsCrumbsPage() {
  return (
    <TopBarItem className="ms-auto">
      <Suspense>
        <NewLoanViewButton />
      </Suspense>
    </TopBarItem>
  );
});

/** Makes a view, with the loans that it will show. */
export const NewWorkspaceView = preloadable<LoanPageProps>(function NewWorkspaceView({ searchParams }) {
  const { filters, display, saveTo, source } = newLoanViewSearchParamsCache.parse(searchParams);
  const nowTimestamp = source === "closed" ? Date.now() : undefined;
  const preview = loanListRequest({
    view: source,
    filters: getActiveLoanFilters(filters),
    display: display ?? defaultLoanTableDisplay(source),
    nowTimestamp,
    scope: loanPreviewScope(saveTo),
  });
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.teams.listForOrg, {}),
        queryPreload(api.teams.getMine, {}),
        queryPreload(api.organizationMemberships.list, {}),
        queryPreload(api.leadProviders.list, {}),
        queryPreload(api.loans.list, firstLoanPage(preview)),
      ]}
    >
      <Suspense fallback={<LoansListSkeleton />}>
        <NewWorkspaceViewClient nowTimestamp={nowTimestamp} />
      </Suspense>
    </PreloadBoundary>
  );
});
