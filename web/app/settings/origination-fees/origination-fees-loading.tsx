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
import { CONTROL_SKELETONS, SettingsSkeleton } from "@/components/settings/settings-fields";

export const OriginationFeesLoading = () => (
  <SettingsSkeleton status="Loading origination fees…">
    <SettingsCard>
      <SettingsCardPanel>
        <SettingsCardList>
          {["1", "2", "3", "4"].map((row) => (
            <SettingsCardRow key={row}>
              <SettingsCardRowContent>
                <SettingsCardRowTitle>
                  <Skeleton>Processing Fee</Skeleton>
                </SettingsCardRowTitle>
                <SettingsCardRowDescription>
                  <Skeleton>$1,295.00 · Applies to all loans</Skeleton>
                </SettingsCardRowDescription>
                <SettingsCardRowActions>{CONTROL_SKELETONS.switch}</SettingsCardRowActions>
              </SettingsCardRowContent>
            </SettingsCardRow>
          ))}
        </SettingsCardList>
      </SettingsCardPanel>
      <SettingsCardFooter>
        <Skeleton>
          <span className="h-7 w-40" />
        </Skeleton>
      </SettingsCardFooter>
    </SettingsCard>
  </SettingsSkeleton>
);
