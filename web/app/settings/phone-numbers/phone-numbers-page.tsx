import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { SettingsPhoneNumbersPageClient } from "./phone-numbers-client";
import { PhoneNumbersLoading } from "./phone-numbers-loading";

const FIRST_PAGE = { type: "personal" as const, paginationOpts: { cursor: null, numItems: 20 } };

export const SettingsPhoneNumbersPage = preloadable(function SettingsPhoneNumbersPage() {
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Phone Numbers</SettingsShellTitle>
      </SettingsShellHeader>
      <PreloadBoundary preloads={[queryPreload(api.telephonyNumbers.list, FIRST_PAGE)]}>
        <Suspense fallback={<PhoneNumbersLoading />}>
          <SettingsPhoneNumbersPageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});
