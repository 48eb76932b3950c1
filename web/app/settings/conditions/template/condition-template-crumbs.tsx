import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { Crumbs } from "@/app/frame/crumbs/crumbs";
import { CrumbsSkeleton } from "@/app/frame/crumbs/crumbs-skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";

/** The template by its name. */
export const ConditionTemplateCrumbs = preloadable<{ params: { conditionTemplateId: string } }>(
  function ConditionTemplateCrumbs({ params: { conditionTemplateId: id } }) {
    return (
      <PreloadBoundary preloads={[queryPreload(api.conditionTemplates.get, { id })]}>
        <Suspense fallback={<CrumbsSkeleton />}>
          <TemplateCrumbs id={id} />
        </Suspense>
      </PreloadBoundary>
    );
  },
);

const TemplateCrumbs = ({ id }: { id: string }) => (
  <Crumbs page={useFastQuery(api.conditionTemplates.get, { id })?.conditionTemplate.name ?? "Template"} />
);
