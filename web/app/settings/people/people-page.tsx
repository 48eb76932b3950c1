import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { MemberInvitations as InviteMemberButton } from "../members/member-invitations";
import { SettingsPeoplePageClient } from "./people-client";
import { PeopleListLoading } from "./people-loading";

export const SettingsPeoplePage = preloadable(function SettingsPeoplePage() {
  return (
    <PreloadBoundary preloads={[queryPreload(api.organizationMemberships.list, {})]}>
      <SettingsShell>
        <SettingsShellHeader>
          <SettingsShellTitle>People</SettingsShellTitle>
          <InviteMemberButton />
        </SettingsShellHeader>
        <Suspense fallback={<PeopleListLoading />}>
          <SettingsPeoplePageClient />
        </Suspense>
      </SettingsShell>
    </PreloadBoundary>
  );
});
