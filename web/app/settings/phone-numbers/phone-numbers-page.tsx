import { api } from "@velto/backend/convex/_generated/api";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { LinkButton } from "@velto/ui/components/link-button";
import { Suspense } from "react";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { Link } from "@/lib/navigation/link";
import { SettingsPhoneNumbersPageClient } from "./phone-numbers-client";
import { PhoneNumbersLoading } from "./phone-numbers-loading";

const FIRST_PAGE = { type: "personal" as const, paginationOpts: { cursor: null, numItems: 20 } };

const Header = () => (
  <SettingsShellHeader>
    <SettingsShellTitle>Phone Numbers</SettingsShellTitle>
    {/* The set-up may ask for something days later, when the inbox no longer links to it. */}
    <LinkButton variant="ghost" className="justify-self-end" render={<Link href="/onboard-phone-system" />}>
      Phone Setup
      <ChevronRight aria-hidden="true" />
    </LinkButton>
  </SettingsShellHeader>
);

export const SettingsPhoneNumbersPage = preloadable(function SettingsPhoneNumbersPage() {
  return (
    <SettingsShell>
      <Header />
      <PreloadBoundary preloads={[queryPreload(api.telephonyNumbers.list, FIRST_PAGE)]}>
        <Suspense fallback={<PhoneNumbersLoading />}>
          <SettingsPhoneNumbersPageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});

export const PhoneNumbersPageLoading = preloadable(function PhoneNumbersPageLoading() {
  return (
    <SettingsShell>
      <Header />
      <PhoneNumbersLoading />
    </SettingsShell>
  );
});
