import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { SplitLayout, SplitLayoutContent, SplitLayoutPanel } from "@/components/layout/split-layout";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { IncomePanels } from "../income/income-panels";
import { BorrowerPageClient } from "./borrower-page-client";
import { StillOnLoan } from "./still-on-loan";

interface BorrowerPageProps {
  params: { loanKey: string; borrowerId: string };
}

export const BorrowerPage = preloadable(function BorrowerPage({ params }: BorrowerPageProps) {
  const route = { loanKey: params.loanKey, personId: params.borrowerId };
  return (
    <PreloadBoundary preloads={[queryPreload(api.loanPeople.get, route)]}>
      <StillOnLoan {...route}>
        <SplitLayout>
          <SplitLayoutContent>
            <BorrowerPageClient key={route.personId} {...route} />
          </SplitLayoutContent>
          <SplitLayoutPanel title="">
            <PreloadBoundary
              preloads={[queryPreload(api.loanEmployments.list, route), queryPreload(api.loanIncomes.listOther, route)]}
            >
              <Suspense>
                <IncomePanels key={route.personId} />
              </Suspense>
            </PreloadBoundary>
          </SplitLayoutPanel>
        </SplitLayout>
      </StillOnLoan>
    </PreloadBoundary>
  );
});
