import { Suspense } from "react";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreferencesPageClient } from "./preferences-client";
import { PreferencesContentSkeleton } from "./preferences-skeleton";

export const PreferencesPage = preloadable(function PreferencesPage() {
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Preferences</SettingsShellTitle>
      </SettingsShellHeader>
      <Suspense fallback={<PreferencesContentSkeleton />}>
        <PreferencesPageClient />
      </Suspense>
    </SettingsShell>
  );
});
