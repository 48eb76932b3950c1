import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";

/** Holds the title only: rates and margins have screens of their own. */
export const PricingPage = preloadable(function PricingPage() {
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Pricing & Margin</SettingsShellTitle>
      </SettingsShellHeader>
    </SettingsShell>
  );
});
