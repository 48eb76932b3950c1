import { Skeleton } from "@velto/ui/components/skeleton";
import {
  SettingsCard,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowDescription,
  SettingsCardRowTitle,
} from "@/components/settings/settings-card";
import { preloadable } from "@/lib/data/preloadable";

export const PhoneNumbersListLoading = preloadable(function PhoneNumbersListLoading() {
  return (
    <>
      <output className="sr-only">Loading Phone Numbers…</output>
      <div aria-busy aria-hidden="true">
        {["1", "2", "3"].map((row) => (
          <SettingsCardRow key={row}>
            <div>
              <SettingsCardRowTitle>
                {/* Lower than the text lines, so that the placeholders stay apart. */}
                <Skeleton className="leading-4">(614) 555-0150</Skeleton>
              </SettingsCardRowTitle>
              <SettingsCardRowDescription>
                <Skeleton className="leading-3">Somebody of the team</Skeleton>
              </SettingsCardRowDescription>
              <SettingsCardRowDescription>
                <Skeleton className="leading-3">SMS Ready · Voice Ready</Skeleton>
              </SettingsCardRowDescription>
            </div>
            <Skeleton>
              <span className="h-7 w-20" />
            </Skeleton>
          </SettingsCardRow>
        ))}
      </div>
    </>
  );
});

export const PhoneNumbersLoading = preloadable(function PhoneNumbersLoading() {
  return (
    <div className="flex flex-col gap-3.5">
      <div aria-hidden="true" className="flex items-center justify-between">
        <Skeleton>
          <span className="h-9 w-44" />
        </Skeleton>
        <Skeleton>
          <span className="h-8 w-28" />
        </Skeleton>
      </div>
      <SettingsCard>
        <SettingsCardPanel>
          <SettingsCardList>
            <div aria-hidden="true" className="p-3.5">
              <Skeleton className="flex w-full">
                <span className="h-8 w-full" />
              </Skeleton>
            </div>
            <PhoneNumbersListLoading />
          </SettingsCardList>
        </SettingsCardPanel>
      </SettingsCard>
    </div>
  );
});
