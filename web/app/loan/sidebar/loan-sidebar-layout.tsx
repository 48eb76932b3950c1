import { api } from "@velto/backend/convex/_generated/api";
import { type ReactNode, Suspense } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { loanRoute } from "@/lib/names/loan-route";
import { LoanSidebar } from "./loan-sidebar";
import { LoanSidebarBorrowers } from "./loan-sidebar-borrowers";

interface LoanParams {
  params: { loanKey: string };
}

/** The loan's own navigation, in place of the workspace's. */
export const LoanSidebarLayout = preloadable(function LoanSidebarLayout({
  params,
  children,
}: LoanParams & { children?: ReactNode }) {
  return (
    <>
      <Suspense
        fallback={
          <LoanSidebar>
            <LoanSidebarBorrowers />
          </LoanSidebar>
        }
      >
        <CachedLoanSidebar params={params} />
      </Suspense>
      {children}
    </>
  );
});

const CachedLoanSidebar = preloadable(function CachedLoanSidebar({ params: { loanKey } }: LoanParams) {
  // A key that names no loan fails here, before anything is drawn.
  loanRoute(loanKey);
  return (
    <PreloadBoundary preloads={[queryPreload(api.loans.getWithRelations, { loanKey })]}>
      <LoanSidebar loanKey={loanKey}>
        <Suspense key={loanKey} fallback={<LoanSidebarBorrowers />}>
          <CachedBorrowersSection params={{ loanKey }} />
        </Suspense>
      </LoanSidebar>
    </PreloadBoundary>
  );
});

const CachedBorrowersSection = preloadable(function CachedBorrowersSection({ params: { loanKey } }: LoanParams) {
  return (
    <PreloadBoundary preloads={[queryPreload(api.loanPeople.listForLoan, loanRoute(loanKey))]}>
      <LoanSidebarBorrowers loanKey={loanKey} />
    </PreloadBoundary>
  );
});
