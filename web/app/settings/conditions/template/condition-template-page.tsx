import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { ConditionTemplateDetail } from "./condition-template-detail";
import { TemplateDetailSkeleton } from "./template-detail-skeleton";

export const SettingsConditionTemplatePage = preloadable<{ params: { conditionTemplateId: string } }>(
  function SettingsConditionTemplatePage({ params: { conditionTemplateId: id } }) {
    return (
      <PreloadBoundary preloads={[queryPreload(api.conditionTemplates.get, { id })]}>
        <Suspense fallback={<TemplateDetailSkeleton />}>
          <ConditionTemplateDetail id={id} />
        </Suspense>
      </PreloadBoundary>
    );
  },
);
