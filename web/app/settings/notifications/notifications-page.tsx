import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { SettingsNotificationsPageClient } from "./notifications-client";
import { NotificationsContentSkeleton } from "./notifications-skeleton";

const Header = () => (
  <SettingsShellHeader>
    <SettingsShellTitle>Notifications</SettingsShellTitle>
  </SettingsShellHeader>
);

export const SettingsNotificationsPage = preloadable(function SettingsNotificationsPage() {
  return (
    <SettingsShell>
      <Header />
      <PreloadBoundary
        preloads={[
          queryPreload(api.notificationSettings.get, {}),
          queryPreload(api.webPushSubscriptions.getVapidPublicKey, {}),
        ]}
      >
        <Suspense fallback={<NotificationsContentSkeleton />}>
          <SettingsNotificationsPageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});

export const NotificationsLoading = preloadable(function NotificationsLoading() {
  return (
    <SettingsShell>
      <Header />
      <NotificationsContentSkeleton />
    </SettingsShell>
  );
});
