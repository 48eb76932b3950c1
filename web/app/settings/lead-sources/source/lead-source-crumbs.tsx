import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { Crumbs } from "@/app/frame/crumbs/crumbs";
import { CrumbsSkeleton } from "@/app/frame/crumbs/crumbs-skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";

/** Shows a source's name, which may hold characters that its address lacks. */
export const LeadSourceCrumbs = preloadable<{ params: { slug: string } }>(function LeadSourceCrumbs({
  params: { slug },
}) {
  return (
    <PreloadBoundary preloads={[queryPreload(api.leadProviders.getBySlug, { slug })]}>
      <Suspense fallback={<CrumbsSkeleton />}>
        <SourceCrumbs />
      </Suspense>
    </PreloadBoundary>
  );
});

const SourceCrumbs = () => <Crumbs page={useFastQuery(api.leadProviders.getBySlug).leadProvider.name} />;
