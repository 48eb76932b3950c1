import { api } from "@velto/backend/convex/_generated/api";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { ConditionsCollectionSkeleton } from "./collection-loading";
import { ConditionsCollectionShell } from "./conditions-collection-shell";
import { SettingsConditionsPageClient } from "./conditions-page-client";
import { FIRST_TEMPLATES } from "./use-condition-templates";

const ConditionsPage = preloadable<{ library: boolean }>(function ConditionsPage({ library }) {
  return (
    <ConditionsCollectionShell library={library}>
      <PreloadBoundary
        preloads={[
          queryPreload(api.conditionTemplates.list, { paginationOpts: { cursor: null, numItems: FIRST_TEMPLATES } }),
        ]}
      >
        <SettingsConditionsPageClient library={library} />
      </PreloadBoundary>
    </ConditionsCollectionShell>
  );
});

export const SettingsConditionsPage = preloadable(function SettingsConditionsPage() {
  return <ConditionsPage library={false} />;
});

export const SettingsConditionLibraryPage = preloadable(function SettingsConditionLibraryPage() {
  return <ConditionsPage library />;
});

export const ConditionsLoading = preloadable(function ConditionsLoading() {
  return (
    <ConditionsCollectionShell>
      <ConditionsCollectionSkeleton />
    </ConditionsCollectionShell>
  );
});

export const ConditionsLibraryLoading = preloadable(function ConditionsLibraryLoading() {
  return (
    <ConditionsCollectionShell library>
      <ConditionsCollectionSkeleton library />
    </ConditionsCollectionShell>
  );
});
