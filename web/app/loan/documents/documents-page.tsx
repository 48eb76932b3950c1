import { api } from "@velto/backend/convex/_generated/api";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { loanRoute } from "@/lib/names/loan-route";
import { DocumentsPageClient } from "./documents-page-client";

/** A loan's documents: the open ones side by side with what was found in them. */
export const DocumentsPage = preloadable(function DocumentsPage({
  params: { loanKey },
}: {
  params: { loanKey: string };
}) {
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.loanDocumentWorkspace.getWorkspaceSummary, loanRoute(loanKey)),
        queryPreload(api.organizationMemberships.getSelf),
      ]}
    >
      <DocumentsPageClient key={loanKey} loanKey={loanKey} />
    </PreloadBoundary>
  );
});
