import { Skeleton } from "@velto/ui/components/block-skeleton";
import {
  SettingsCard,
  SettingsCardGroup,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
} from "@/components/settings/settings-card";
import { SettingsShell, SettingsShellHeader } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";

const ROWS = ["w-32", "w-44", "w-28", "w-36"];

/** Shown while any settings page loads. */
export const SettingsLoading = preloadable(function SettingsLoading() {
  return (
    <SettingsShell aria-busy>
      <SettingsShellHeader>
        <Skeleton className="h-8 w-40" />
      </SettingsShellHeader>
      <SettingsCardGroup>
        <SettingsCard>
          <SettingsCardPanel>
            <SettingsCardList>
              {ROWS.map((width) => (
                <SettingsCardRow key={width}>
                  <Skeleton className={`h-4 ${width}`} />
                  <Skeleton className="h-7 w-24" />
                </SettingsCardRow>
              ))}
            </SettingsCardList>
          </SettingsCardPanel>
        </SettingsCard>
      </SettingsCardGroup>
    </SettingsShell>
  );
});
