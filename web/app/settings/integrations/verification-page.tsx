import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { ChangedBy } from "@/components/settings/changeable";
import { SettingsShell } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { useRights } from "@/lib/rights/use-rights";
import type { OrgConnection } from "./connection-writes";
import type { VerificationDefinition } from "./definitions";
import { BackToIntegrations } from "./integration-frame";
import { IntegrationDetailsSkeleton } from "./integration-skeletons";
import { SettingsCatalogDetails } from "./settings-catalog-details";

interface VerificationProps {
  integration: VerificationDefinition;
}

/** A verification service, with the switch that sends its reports to Loan Product Advisor. */
export const VerificationIntegrationPage = preloadable<VerificationProps>(function VerificationIntegrationPage({
  integration,
}) {
  return (
    <Suspense fallback={<IntegrationDetailsSkeleton definition={integration} />}>
      <PreloadBoundary preloads={[queryPreload(api.orgConnections.getByKind, { kind: integration.kind })]}>
        <SettingsShell>
          <BackToIntegrations />
          <VerificationIntegrationPageClient integration={integration} />
        </SettingsShell>
      </PreloadBoundary>
    </Suspense>
  );
});

function VerificationIntegrationPageClient({ integration }: VerificationProps) {
  const { mayConnectServices } = useRights();
  const { kind } = integration;
  const enabled = useFastQuery(api.orgConnections.getByKind)?.status === "healthy";
  const setEnabled = useSave(api.orgConnections.setVerificationEnabled, {
    title: "Couldn’t Update Integration",
    advice: "Try again.",
    shown: () => ({ enabled }),
    show: (store, change, _id) => {
      const known = store.getQuery(api.orgConnections.getByKind, { kind });
      const now = Date.now();
      const config = { category: "verification", kind };
      const base = known ?? { _id, _creationTime: now, orgId: "", config };
      const row = { ...base, status: change.enabled ? "healthy" : "disabled", updatedAt: now } as OrgConnection;
      if (known !== undefined) store.setQuery(api.orgConnections.getByKind, { kind }, row);
      for (const { args, value } of store.getAllQueries(api.orgConnections.listForOrg))
        if (value)
          store.setQuery(api.orgConnections.listForOrg, args, [
            ...value.filter((other) => other.config.kind !== kind),
            row,
          ]);
    },
  });
  return (
    <SettingsCatalogDetails
      entry={integration}
      sectionTitle={enabled ? "Enabled for LPA" : "Use with LPA"}
      actionLabel={enabled ? "Disable" : "Enable"}
      disabled={!mayConnectServices}
      onAction={() => void setEnabled({ enabled: !enabled, kind })}
    >
      <ChangedBy who="mayConnectServices" />
    </SettingsCatalogDetails>
  );
}
