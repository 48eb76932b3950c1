import { Skeleton as Block } from "@velto/ui/components/block-skeleton";
import { Skeleton } from "@velto/ui/components/skeleton";
import { SettingsCardRow } from "@/components/settings/settings-card";
import { SettingsSkeleton } from "@/components/settings/settings-fields";
import { preloadable } from "@/lib/data/preloadable";
import {
  DEDUPE_FIELDS,
  EXPORTS,
  IntakeRow,
  LeadSourceCard,
  LeadSourceHeading,
  PostingUrlRow,
} from "./lead-source-parts";

export const LeadSourceDetailLoading = preloadable(function LeadSourceDetailLoading() {
  return (
    <SettingsSkeleton status="Loading lead source…">
      <LeadSourceHeading
        avatar={<Block className="size-10 rounded-full" />}
        name={<Skeleton>Lead Source Name</Skeleton>}
        description={<Skeleton>Custom Lead Source · 100 leads</Skeleton>}
      >
        <Block className="size-8" />
      </LeadSourceHeading>
      <LeadSourceCard title="Lead Delivery">
        <PostingUrlRow>
          <Block className="h-8 w-full" />
        </PostingUrlRow>
        <SettingsCardRow className="flex-col items-stretch justify-center gap-0 py-3.5 text-sm">
          <span className="font-medium">Key</span>
          <Block className="h-11 w-4/5" />
        </SettingsCardRow>
        <IntakeRow>
          <div className="flex justify-between text-sm">
            <span className="font-medium">Intake Percentage</span>
            <Skeleton>100%</Skeleton>
          </div>
          <Block className="h-2.5 w-full" />
        </IntakeRow>
      </LeadSourceCard>
      <LeadSourceCard title="De-duplication">
        {DEDUPE_FIELDS.map(([field, label]) => (
          <SettingsCardRow key={field} className="text-sm font-medium">
            {label}
            <Block className="h-5 w-8 rounded-full" />
          </SettingsCardRow>
        ))}
      </LeadSourceCard>
      <LeadSourceCard {...EXPORTS}>
        {[0, 1, 2].map((row) => (
          <SettingsCardRow key={row} className="text-sm">
            <div>
              <Skeleton>Jan 5, 2026 – Jan 31, 2026</Skeleton>
              <br />
              <Skeleton>100 leads</Skeleton>
            </div>
            <Block className="size-7" />
          </SettingsCardRow>
        ))}
      </LeadSourceCard>
    </SettingsSkeleton>
  );
});
