import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { SettingsShell } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { MembersPageClient } from "./members-client";
import { MembersLoading } from "./members-loading";

export const MembersPage = preloadable(function MembersPage() {
  return (
    <PreloadBoundary preloads={[queryPreload(api.organizationMemberships.list, {})]}>
      <SettingsShell>
        <Suspense fallback={<MembersLoading />}>
          <MembersPageClient />
        </Suspense>
      </SettingsShell>
    </PreloadBoundary>
  );
});
