import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import {
  CONTROL_SKELETONS,
  SettingsField,
  SettingsFields,
  SettingsSkeleton,
} from "@/components/settings/settings-fields";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { ProfilePageClient } from "./profile-client";

const TEXTS = ["Email", "Full Name", "Title", "Username", "Licensed States"];

const ProfileContentSkeleton = () => (
  <SettingsSkeleton status="Loading profile…">
    <SettingsFields>
      <SettingsField label="Profile Picture">{CONTROL_SKELETONS.avatar}</SettingsField>
      {TEXTS.map((label) => (
        <SettingsField key={label} label={label}>
          {CONTROL_SKELETONS.input}
        </SettingsField>
      ))}
    </SettingsFields>
  </SettingsSkeleton>
);

export const ProfilePage = preloadable(function ProfilePage() {
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Profile</SettingsShellTitle>
      </SettingsShellHeader>
      <PreloadBoundary preloads={[queryPreload(api.userProfiles.get, {})]}>
        <Suspense fallback={<ProfileContentSkeleton />}>
          <ProfilePageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});
