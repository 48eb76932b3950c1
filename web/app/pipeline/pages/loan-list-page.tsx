import { Button } from "@velto/ui/components/button";
import { openCreateLoan } from "@/app/pipeline/entry/open-create-loan";
import { api } from "@velto/backend/convex/_generated/api";
import type { LoanListView } from "@velto/loan/views/views";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { Show } from "@/lib/rights/show";
import { firstLoanPage, loanListRequest } from "@/app/pipeline/list/list-request";
import type { LoanGrouping } from "@/app/pipeline/list/loan-groups";
import { getActiveLoanFilters, myLoansSearchParamsCache } from "@/app/pipeline/list/search-params";
import type { LoanListScope } from "@/app/pipeline/list/scope";
import type { SearchRecord } from "@/lib/navigation/location";
import type { RouteParams } from "@/lib/navigation/router-context";
import { LoansPageClient } from "@/app/pipeline/list/loans-page-client";

export interface LoanPageProps {
  params: RouteParams;
  searchParams: SearchRecord;
}

/** Whose loans a page shows. */
type Owner = "mine" | "team" | "workspace";
type Tab = Extract<LoanListView, "all" | "qualified" | "in-process" | "closed">;

const TABS: Record<Tab, { groupBy: LoanGrouping; emptyTitle: string; emptyDescription: Record<Owner, string> }> = {
  all: {
    groupBy: "contactSortAt",
    emptyTitle: "No Active Loans",
    emptyDescription: {
      mine: "Your active assigned loans appear here.",
      team: "Your team’s active loans appear here.",
      workspace: "Your workspace’s active loans appear here.",
    },
  },
  qualified: {
    groupBy: "salesMilestone",
    emptyTitle: "No Opportunities",
    emptyDescription: {
      mine: "Loans marked qualified, presented, or committed appear here.",
      team: "Team loans marked qualified, presented, or committed appear here.",
      workspace: "Workspace loans marked qualified, presented, or committed appear here.",
    },
  },
  "in-process": {
    groupBy: "pipelineStatus",
    emptyTitle: "No Loans in Process",
    emptyDescription: {
      mine: "Your loans appear here when they enter processing.",
      team: "Your team’s loans appear here when they enter processing.",
      workspace: "Your workspace’s loans appear here when they enter processing.",
    },
  },
  closed: {
    groupBy: "closedAt",
    emptyTitle: "No Recent Closings",
    emptyDescription: {
      mine: "Loans funded in the last 30 days appear here.",
      team: "Team loans funded in the last 30 days appear here.",
      workspace: "Workspace loans funded in the last 30 days appear here.",
    },
  },
};

const CREATE_LOAN = (
  <Show when="mayCreateLoans">
    <Button onClick={() => openCreateLoan()}>Create Loan</Button>
  </Show>
);

function scopeOf(owner: Owner, params: RouteParams): LoanListScope {
  if (owner === "workspace") return { workspace: true };
  return owner === "team" ? { teamIdentifier: String(params["teamId"]) } : {};
}

/** The page of one tab: it starts the list that its address describes. */
export const loanListPage = (owner: Owner, view: Tab) =>
  preloadable<LoanPageProps>(function LoanListPage({ params, searchParams }) {
    const { filters, display } = myLoansSearchParamsCache.parse(searchParams);
    const { emptyDescription, ...tab } = TABS[view];
    const scope = scopeOf(owner, params);
    // Read once: with another time, the page would ask for another list than the route has started to load.
    const nowTimestamp = view === "closed" ? Date.now() : undefined;
    const request = loanListRequest({ view, filters: getActiveLoanFilters(filters), display, nowTimestamp, scope });
    return (
      <PreloadBoundary preloads={[queryPreload(api.loans.list, firstLoanPage(request))]}>
        <LoansPageClient
          view={view}
          nowTimestamp={nowTimestamp}
          emptyDescription={emptyDescription[owner]}
          emptyAction={owner === "mine" && view === "all" && CREATE_LOAN}
          {...tab}
          {...scope}
        />
      </PreloadBoundary>
    );
  });
