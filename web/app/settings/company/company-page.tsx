import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { Changeable } from "@/components/settings/changeable";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { CompanyInfoPageClient } from "./company-client";
import { CompanyContentSkeleton } from "./company-skeleton";

export const CompanyInfoPage = preloadable(function CompanyInfoPage() {
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Company</SettingsShellTitle>
      </SettingsShellHeader>
      <Suspense fallback={<CompanyContentSkeleton />}>
        <PreloadBoundary
          preloads={[
            queryPreload(api.marketingSettings.getMine, {}),
            queryPreload(api.marketingSettings.getTextLogoUrl, {}),
          ]}
        >
          <Changeable when="mayManageCompany">
            <CompanyInfoPageClient />
          </Changeable>
        </PreloadBoundary>
      </Suspense>
    </SettingsShell>
  );
});
