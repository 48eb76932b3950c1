import type { ReactNode } from "react";
import { loanListPage, type LoanPageProps } from "./loan-list-page";
import { TeamLoansNav } from "@/app/pipeline/list/loan-nav";
import { LoansLayout } from "./loans-layout";
import { SavedLoanView } from "@/app/pipeline/views/saved-loan-view";
import { preloadable } from "@/lib/data/preloadable";

export const WorkspaceLoansLayout = preloadable(function WorkspaceLoansLayout({ children }: { children?: ReactNode }) {
  return (
    <LoansLayout nav={<TeamLoansNav workspace />} workspace>
      {children}
    </LoansLayout>
  );
});

export const WorkspaceLoansPage = loanListPage("workspace", "all");
export const WorkspaceLoansOpportunitiesPage = loanListPage("workspace", "qualified");
export const WorkspaceLoansInProcessPage = loanListPage("workspace", "in-process");
export const WorkspaceLoansClosedPage = loanListPage("workspace", "closed");

export const WorkspaceLoanViewPage = preloadable<LoanPageProps>(function WorkspaceLoanViewPage({
  params,
  searchParams,
}) {
  return <SavedLoanView id={String(params["viewId"])} workspace searchParams={searchParams} />;
});
