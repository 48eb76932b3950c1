import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";

/** Only a title: rates and margins have pages of their own. */
export const PricingPage = preloadable(function PricingPage() {
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Pricing & Margin</SettingsShellTitle>
      </SettingsShellHeader>
    </SettingsShell>
  );
});
