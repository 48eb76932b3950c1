import type { ReactNode } from "react";
import { loanListPage, type LoanPageProps } from "./loan-list-page";
import { MyLoansNav } from "@/app/pipeline/list/loan-nav";
import { LoansLayout } from "./loans-layout";
import { SavedLoanView } from "@/app/pipeline/views/saved-loan-view";
import { preloadable } from "@/lib/data/preloadable";

export const MyLoansLayout = preloadable(function MyLoansLayout({ children }: { children?: ReactNode }) {
  return <LoansLayout nav={<MyLoansNav />}>{children}</LoansLayout>;
});

export const MyLoansPage = loanListPage("mine", "all");
export const MyLoansOpportunitiesPage = loanListPage("mine", "qualified");
export const MyLoansInProcessPage = loanListPage("mine", "in-process");
export const MyLoansClosedPage = loanListPage("mine", "closed");

export const MyLoanViewPage = preloadable<LoanPageProps>(function MyLoanViewPage({ params, searchParams }) {
  return <SavedLoanView id={String(params["viewId"])} searchParams={searchParams} />;
});
