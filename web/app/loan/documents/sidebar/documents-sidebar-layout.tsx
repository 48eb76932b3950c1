import { api } from "@velto/backend/convex/_generated/api";
import { type ReactNode, Suspense } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { loanRoute } from "@/lib/names/loan-route";
import { DocumentsSidebar, DocumentsSidebarLoading } from "./documents-sidebar";

interface LoanParams {
  params: { loanKey: string };
}

export const DocumentsSidebarLayout = preloadable(function DocumentsSidebarLayout({
  params,
  children,
}: LoanParams & { children?: ReactNode }) {
  return (
    <>
      <Suspense fallback={<DocumentsSidebarLoading loanKey={params.loanKey} />}>
        <LoanDocumentsSidebar params={params} />
      </Suspense>
      {children}
    </>
  );
});

const LoanDocumentsSidebar = preloadable(function LoanDocumentsSidebar({ params: { loanKey } }: LoanParams) {
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.loanDocumentWorkspace.getWorkspaceSummary, loanRoute(loanKey)),
        queryPreload(api.explanationRequests.listOwed, loanRoute(loanKey)),
      ]}
    >
      <DocumentsSidebar key={loanKey} loanKey={loanKey} />
    </PreloadBoundary>
  );
});
