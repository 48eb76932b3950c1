import { Skeleton } from "@velto/ui/components/skeleton";
import {
  SettingsCard,
  SettingsCardFooter,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowActions,
  SettingsCardRowContent,
  SettingsCardRowDescription,
  SettingsCardRowTitle,
} from "@/components/settings/settings-card";
import { SettingsSkeleton } from "@/components/settings/settings-fields";

export function SettingsMarginRulesLoading() {
  return (
    <SettingsSkeleton status="Loading margin rules…">
      <SettingsCard>
        <SettingsCardPanel>
          <SettingsCardList>
            {["1", "2", "3", "4"].map((row) => (
              <SettingsCardRow key={row}>
                <SettingsCardRowContent>
                  <SettingsCardRowTitle>
                    <Skeleton>Improve Pricing by 0.25 Points</Skeleton>
                  </SettingsCardRowTitle>
                  <SettingsCardRowDescription>
                    <Skeleton>When the loan matches these conditions</Skeleton>
                  </SettingsCardRowDescription>
                  <SettingsCardRowActions>
                    <Skeleton>
                      <span className="h-5 w-8" />
                    </Skeleton>
                  </SettingsCardRowActions>
                </SettingsCardRowContent>
              </SettingsCardRow>
            ))}
          </SettingsCardList>
        </SettingsCardPanel>
        <SettingsCardFooter>
          <Skeleton>
            <span className="h-7 w-36" />
          </Skeleton>
        </SettingsCardFooter>
      </SettingsCard>
    </SettingsSkeleton>
  );
}
