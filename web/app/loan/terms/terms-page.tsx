import { api } from "@velto/backend/convex/_generated/api";
import { Skeleton } from "@velto/ui/components/block-skeleton";
import { type ReactNode, Suspense } from "react";
import { SplitLayout, SplitLayoutContent, SplitLayoutPanel } from "@/components/layout/split-layout";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { loanRoute } from "@/lib/names/loan-route";
import { ProvisionalCreator } from "./provisional-creator";
import { Scenarios } from "./scenarios";
import { LoanSetupTermsPageClient } from "./terms-form";

interface TermsProps {
  params: { loanKey: string; loanSetupId: string };
  children?: ReactNode;
}

const COLUMN = "flex flex-col gap-8";

/** Stands in the address of a loan that has no scenario yet. */
const PROVISIONAL = "provisional";

export const LoanSetupTermsPage = preloadable(function LoanSetupTermsPage({ params }: TermsProps) {
  const { loanKey, loanSetupId } = params;
  if (loanSetupId === PROVISIONAL) return <ProvisionalCreator loanKey={loanKey} />;
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.loanScenarios.list, { loanKey }),
        queryPreload(api.loans.get, loanRoute(loanKey)),
        queryPreload(api.loanScenarioPricing.products, { scenarioId: loanSetupId }),
      ]}
    >
      <div className={COLUMN}>
        <Suspense fallback={<Skeleton className="h-64 w-full rounded-2xl" />}>
          <LoanSetupTermsPageClient key={loanSetupId} loanKey={loanKey} loanSetupId={loanSetupId} />
        </Suspense>
      </div>
    </PreloadBoundary>
  );
});

export const LoanSetupTermsPageLoading = preloadable(function LoanSetupTermsPageLoading() {
  return (
    <div className={COLUMN}>
      <Skeleton className="h-64 w-full rounded-2xl" />
    </div>
  );
});

/** The terms, with the loan's scenarios beside them. */
export const TermsLayout = preloadable(function TermsLayout({ children, params }: TermsProps) {
  return (
    <SplitLayout>
      <SplitLayoutContent>
        <h1 className="sr-only">Terms</h1>
        {children}
      </SplitLayoutContent>
      {/* The scenarios' column is there from the beginning: the form would move aside for it. */}
      <Suspense
        fallback={
          <SplitLayoutPanel aria-busy="true">
            <Skeleton className="h-42 w-full rounded-2xl" />
          </SplitLayoutPanel>
        }
      >
        <TermsCached params={params} />
      </Suspense>
    </SplitLayout>
  );
});

const TermsCached = preloadable(function TermsCached({ params: { loanKey } }: TermsProps) {
  return (
    <PreloadBoundary
      preloads={[queryPreload(api.loanScenarios.list, { loanKey }), queryPreload(api.loans.get, loanRoute(loanKey))]}
    >
      <SplitLayoutPanel>
        <Scenarios loanKey={loanKey} />
      </SplitLayoutPanel>
    </PreloadBoundary>
  );
});
