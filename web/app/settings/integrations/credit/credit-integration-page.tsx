import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { SettingsShell } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import type { CatalogDefinition } from "../definitions";
import { BackToIntegrations, IntegrationHeading } from "../integration-frame";
import { IntegrationContentSkeleton } from "../integration-skeletons";
import { CreditIntegrationPageClient } from "./credit-integration-client";

/** A credit agency: whether members order from it, and with whose login. */
export const CreditIntegrationPage = preloadable<{ integration: CatalogDefinition }>(function CreditIntegrationPage({
  integration,
}) {
  const { kind, description } = integration;
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.creditCredentials.getSettings, { kind }),
        queryPreload(api.orgConnections.listForOrg, {}),
      ]}
    >
      <SettingsShell>
        <BackToIntegrations />
        <IntegrationHeading integration={integration} description={description} />
        <Suspense key={kind} fallback={<IntegrationContentSkeleton variant="credit" definition={integration} />}>
          <CreditIntegrationPageClient integration={integration} />
        </Suspense>
      </SettingsShell>
    </PreloadBoundary>
  );
});
