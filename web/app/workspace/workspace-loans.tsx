"use no memo";
import type { ReactNode } from "react";
import { AdminWorkspace } from "@/components/loans/admin-workspace";
import { loanListPage, type LoanPageProps } from "@/components/loans/loan-list-page";
import { TeamLoansNav } from "@/components/loans/loan-nav";
import { LoansLayout } from "@/components/loans/loans-layout";
import { SavedLoanView } from "@/components/loans/saved-loan-view";
import { preloadable } from "@/lib/data/preloadable";

export const WorkspaceLoansLayout = preloadable(function WorkspaceLoansLayout({ children }: { children?: ReactNode }) {
  return (
    <AdminWorkspace>
      <LoansLayout nav={<TeamLoansNav workspace />} workspace>
        {children}
      </LoansLayout>
    </AdminWorkspace>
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
