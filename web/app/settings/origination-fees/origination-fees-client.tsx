import { api } from "@velto/backend/convex/_generated/api";
import { conditionSummary } from "@velto/pricing/margin-rules/condition-summary";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { Dollar16 } from "@velto/ui/components/icons/16px/dollar";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { Switch } from "@velto/ui/components/switch";
import { LoadMore } from "@/components/list/load-more";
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
import { isPendingId } from "@/lib/data/optimistic";
import { useLiveList } from "@/lib/data/use-live-list";
import { Show } from "@/lib/rights/show";
import { useRights } from "@/lib/rights/use-rights";
import { feeAmount, feeName } from "./fee-text";
import { type OriginationFee, useUpdateOriginationFee } from "./fee-writes";
import { openFee } from "./open-fee";

const openNewFee = () => openFee("New Fee");

export function SettingsOriginationFeesPageClient() {
  const list = useLiveList(api.originationFees.list, {});
  if (list.rows.length === 0 && !list.hasMore)
    return (
      <Empty align="start">
        <EmptyHeader>
          <EmptyMedia variant="icon">
            <Dollar16 />
          </EmptyMedia>
          <EmptyTitle>Origination Fees</EmptyTitle>
          <EmptyDescription>
            Add origination, processing, underwriting, or other fees to your loans. Name each fee and choose when it
            applies.
          </EmptyDescription>
        </EmptyHeader>
        <Show when="mayManageCompany">
          <EmptyContent>
            <Button onClick={openNewFee}>
              <Plus /> New Fee
            </Button>
          </EmptyContent>
        </Show>
      </Empty>
    );
  return (
    <SettingsCard>
      <SettingsCardPanel>
        <SettingsCardList>
          {list.rows.map((fee) => (
            <FeeRow key={fee._id} fee={fee} />
          ))}
        </SettingsCardList>
      </SettingsCardPanel>
      {list.hasMore && <LoadMore label="Loading origination fees" canLoad={list.canLoadMore} onLoad={list.loadMore} />}
      <Show when="mayManageCompany">
        <SettingsCardFooter>
          <Button variant="ghost" size="sm" onClick={openNewFee}>
            <Plus /> New Origination Fee
          </Button>
        </SettingsCardFooter>
      </Show>
    </SettingsCard>
  );
}

function FeeRow({ fee }: { fee: OriginationFee }) {
  const { mayManageCompany } = useRights();
  const update = useUpdateOriginationFee({ title: "Couldn't Save Fee", advice: "Try changing the fee again." });
  const isPending = isPendingId(fee._id);
  return (
    <SettingsCardRow>
      <SettingsCardRowContent>
        <SettingsCardRowTitle>
          {mayManageCompany ? (
            <Button
              variant="link"
              className="h-auto justify-start border-0 px-0 text-start whitespace-normal"
              disabled={isPending}
              onClick={() => openFee("Edit Fee", fee)}
            >
              {feeName(fee)}
            </Button>
          ) : (
            feeName(fee)
          )}
        </SettingsCardRowTitle>
        <SettingsCardRowDescription>
          {feeAmount(fee)} · {conditionSummary(fee.conditions ?? [])}
        </SettingsCardRowDescription>
        <SettingsCardRowActions>
          <Switch
            aria-label={`Enable ${feeName(fee)} (${feeAmount(fee)})`}
            checked={fee.enabled !== false}
            disabled={isPending || !mayManageCompany}
            onCheckedChange={(enabled) => void update({ id: fee._id, update: { enabled } })}
          />
        </SettingsCardRowActions>
      </SettingsCardRowContent>
    </SettingsCardRow>
  );
}
