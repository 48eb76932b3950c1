import { api } from "@velto/backend/convex/_generated/api";
import { Skeleton } from "@velto/ui/components/skeleton";
import { Suspense } from "react";
import { CONTROL_SKELETONS, SettingsFields, SettingsSkeleton } from "@/components/settings/settings-fields";
import {
  SettingsShell,
  SettingsShellDescription,
  SettingsShellHeader,
  SettingsShellTitle,
} from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { AccountRow } from "./account-row";
import { ConnectedAccountsPageClient } from "./connected-accounts-client";

const Header = preloadable(() => (
  <SettingsShellHeader>
    <SettingsShellTitle>Connected Accounts</SettingsShellTitle>
    <SettingsShellDescription>Connect your user accounts to sync actions across apps.</SettingsShellDescription>
  </SettingsShellHeader>
));

export const ConnectedAccountsPage = preloadable(function ConnectedAccountsPage() {
  return (
    <SettingsShell>
      <Header />
      <PreloadBoundary
        preloads={[queryPreload(api.accountConnections.list, {}), queryPreload(api.creditCredentials.listMine, {})]}
      >
        <Suspense fallback={<ConnectedAccountsLoading />}>
          <ConnectedAccountsPageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});

const ConnectedAccountsLoading = preloadable(function ConnectedAccountsLoading() {
  return (
    <SettingsSkeleton status="Loading connected accounts…">
      <SettingsFields>
        {["Microsoft 365", "Google", "Credit Provider"].map((title) => (
          <AccountRow
            key={title}
            logo={<Skeleton className="size-9" />}
            title={title}
            description={<Skeleton>Connect your account to continue.</Skeleton>}
          >
            {CONTROL_SKELETONS.button}
          </AccountRow>
        ))}
      </SettingsFields>
    </SettingsSkeleton>
  );
});

export const ConnectedAccountsRouteLoading = preloadable(function ConnectedAccountsRouteLoading() {
  return (
    <SettingsShell aria-busy>
      <Header />
      <ConnectedAccountsLoading />
    </SettingsShell>
  );
});
