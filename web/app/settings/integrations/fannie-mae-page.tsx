import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { SettingsShell } from "@/components/settings/settings-shell";
import { CONTROL_SKELETONS } from "@/components/settings/settings-fields";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { INTEGRATIONS } from "./definitions";
import { FannieEnableButton, FannieMaePageClient } from "./fannie-mae-client";
import { BackToIntegrations, IntegrationHeading } from "./integration-frame";
import { FANNIE_DESCRIPTION, IntegrationContentSkeleton } from "./integration-skeletons";

export const FannieMaePage = preloadable(function FannieMaePage() {
  return (
    <PreloadBoundary preloads={[queryPreload(api.orgConnections.getByKind, { kind: "fannie-mae" })]}>
      <SettingsShell>
        <BackToIntegrations />
        <IntegrationHeading integration={INTEGRATIONS.fannieMae} description={FANNIE_DESCRIPTION}>
          <Suspense fallback={CONTROL_SKELETONS.button}>
            <FannieEnableButton />
          </Suspense>
        </IntegrationHeading>
        <Suspense fallback={<IntegrationContentSkeleton variant="fannie" />}>
          <FannieMaePageClient />
        </Suspense>
      </SettingsShell>
    </PreloadBoundary>
  );
});
