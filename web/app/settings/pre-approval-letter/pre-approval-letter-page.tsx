import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { LetterEditorSkeleton } from "./letter-editor-skeleton";
import { PreApprovalLetterPageClient } from "./pre-approval-letter-client";
import { LetterScreen } from "./pre-approval-letter-loading";

export const PreApprovalLetterPage = preloadable(function PreApprovalLetterPage() {
  return (
    <LetterScreen>
      <PreloadBoundary
        preloads={[
          queryPreload(api.marketingSettings.getMine),
          queryPreload(api.marketingSettings.getSquareLogoUrl),
          queryPreload(api.marketingSettings.getTextLogoUrl),
        ]}
      >
        <Suspense fallback={<LetterEditorSkeleton />}>
          <PreApprovalLetterPageClient />
        </Suspense>
      </PreloadBoundary>
    </LetterScreen>
  );
});
