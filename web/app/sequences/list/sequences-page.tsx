import { api } from "@velto/backend/convex/_generated/api";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { SequencesClient } from "./sequences-client";

export const SequencesPage = preloadable(function SequencesPage() {
  return (
    <PreloadBoundary
      preloads={[queryPreload(api.outboundSequences.list, { paginationOpts: { cursor: null, numItems: 40 } })]}
    >
      <SequencesClient />
    </PreloadBoundary>
  );
});
