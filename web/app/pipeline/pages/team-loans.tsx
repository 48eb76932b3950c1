import type { ReactNode } from "react";
import { loanListPage, type LoanPageProps } from "./loan-list-page";
import { TeamLoansNav } from "@/app/pipeline/list/loan-nav";
import { LoansLayout } from "./loans-layout";
import { SavedLoanView } from "@/app/pipeline/views/saved-loan-view";
import { preloadable } from "@/lib/data/preloadable";
import type { RouteParams } from "@/lib/navigation/router-context";

interface TeamLoansLayoutProps {
  params: RouteParams;
  children?: ReactNode;
}

export const TeamLoansLayout = preloadable(function TeamLoansLayout({ params, children }: TeamLoansLayoutProps) {
  const teamIdentifier = String(params["teamId"]);
  return (
    <LoansLayout
      key={teamIdentifier}
      nav={<TeamLoansNav teamIdentifier={teamIdentifier} />}
      teamIdentifier={teamIdentifier}
    >
      {children}
    </LoansLayout>
  );
});

export const TeamLoansPage = loanListPage("team", "all");
export const TeamLoansOpportunitiesPage = loanListPage("team", "qualified");
export const TeamLoansInProcessPage = loanListPage("team", "in-process");
export const TeamLoansClosedPage = loanListPage("team", "closed");

export const TeamLoanViewPage = preloadable<LoanPageProps>(function TeamLoanViewPage({ params, searchParams }) {
  return (
    <SavedLoanView
      id={String(params["viewId"])}
      teamIdentifier={String(params["teamId"])}
      searchParams={searchParams}
    />
  );
});
