import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import {
  SettingsShell,
  SettingsShellAction,
  SettingsShellHeader,
  SettingsShellTitle,
} from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import type { SearchRecord } from "@/lib/navigation/location";
import { Show } from "@/lib/rights/show";
import { SettingsMarginRulesPageClient } from "./margin-rules-client";
import { SettingsMarginRulesLoading } from "./margin-rules-loading";
import { marginRulesRequest, marginRulesSearchParamsCache } from "./margin-rules-search";
import { openNewMarginRule } from "./open-margin-rule";

const AddMarginRuleButton = () => (
  <Suspense>
    <Show when="mayAdminister">
      <SettingsShellAction aria-label="New Margin Rule" onClick={openNewMarginRule} />
    </Show>
  </Suspense>
);

export const SettingsMarginRulesPage = preloadable<{ searchParams?: SearchRecord }>(function SettingsMarginRulesPage({
  searchParams,
}) {
  const { q } = marginRulesSearchParamsCache.parse(searchParams);
  const request = { ...marginRulesRequest(q), paginationOpts: { cursor: null, numItems: 20 } };
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Margin Rules</SettingsShellTitle>
        <AddMarginRuleButton />
      </SettingsShellHeader>
      <PreloadBoundary preloads={[queryPreload(api.marginRules.list, request)]}>
        <Suspense fallback={<SettingsMarginRulesLoading />}>
          <SettingsMarginRulesPageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});
