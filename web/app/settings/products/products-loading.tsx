import { Skeleton } from "@velto/ui/components/skeleton";
import {
  SettingsCard,
  SettingsCardHeader,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowDescription,
  SettingsCardRowTitle,
  SettingsCardTitle,
} from "@/components/settings/settings-card";
import { SettingsSkeleton } from "@/components/settings/settings-fields";
import { ProductsSearch } from "./products-client";

export function ProductsLoading() {
  return (
    <SettingsSkeleton status="Loading products…">
      <ProductsSearch value="" />
      {["1", "2"].map((card) => (
        <SettingsCard key={card}>
          <SettingsCardHeader>
            <SettingsCardTitle>
              <Skeleton>Conventional Products</Skeleton>
            </SettingsCardTitle>
          </SettingsCardHeader>
          <SettingsCardPanel>
            <SettingsCardList>
              {["1", "2", "3"].map((row) => (
                <SettingsCardRow key={row}>
                  <div>
                    <SettingsCardRowTitle>
                      <Skeleton>30 Year Fixed</Skeleton>
                    </SettingsCardRowTitle>
                    <SettingsCardRowDescription>
                      <Skeleton>Investor · Conventional</Skeleton>
                    </SettingsCardRowDescription>
                  </div>
                  <Skeleton>
                    <span className="h-7 w-18" />
                  </Skeleton>
                </SettingsCardRow>
              ))}
            </SettingsCardList>
          </SettingsCardPanel>
          <Skeleton className="w-fit">
            <span className="h-7 w-24" />
          </Skeleton>
        </SettingsCard>
      ))}
    </SettingsSkeleton>
  );
}
