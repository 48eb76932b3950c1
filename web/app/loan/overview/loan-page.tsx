import { api } from "@velto/backend/convex/_generated/api";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { LoanPageClient } from "./loan-page-client";

const FIRST_PAGE = { cursor: null, numItems: 20 };

/** One loan at a glance. */
export const LoanPage = preloadable(function LoanPage({ params: { loanKey } }: { params: { loanKey: string } }) {
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.organizationMemberships.list, {}),
        queryPreload(api.leadProviders.list, {}),
        queryPreload(api.loanActivities.list, { loanKey, paginationOpts: FIRST_PAGE }),
        queryPreload(api.outboundSequences.listRunsForLoan, { loanKey, paginationOpts: FIRST_PAGE }),
        queryPreload(api.loanNotes.getSnapshot, { id: loanKey }),
        queryPreload(api.loanNotes.latestVersion, { id: loanKey }),
      ]}
    >
      <LoanPageClient key={loanKey} loanKey={loanKey} />
    </PreloadBoundary>
  );
});
