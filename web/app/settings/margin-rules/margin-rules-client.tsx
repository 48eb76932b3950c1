import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { Dollar16 } from "@velto/ui/components/icons/16px/dollar";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { useQueryState } from "nuqs";
import { LoadMore } from "@/components/list/load-more";
import { ChangedBy } from "@/components/settings/changeable";
import {
  SettingsCard,
  SettingsCardFooter,
  SettingsCardList,
  SettingsCardPanel,
} from "@/components/settings/settings-card";
import { useLiveList } from "@/lib/data/use-live-list";
import { Show } from "@/lib/rights/show";
import { MarginRule } from "./margin-rule";
import { marginRulesRequest, marginRulesSearchParams } from "./margin-rules-search";
import { openNewMarginRule } from "./open-margin-rule";

export function SettingsMarginRulesPageClient() {
  const [q] = useQueryState("q", marginRulesSearchParams.q);
  const list = useLiveList(api.marginRules.list, marginRulesRequest(q));
  if (list.rows.length === 0 && !list.hasMore)
    return (
      <Empty>
        <EmptyHeader>
          <EmptyMedia variant="icon">
            <Dollar16 />
          </EmptyMedia>
          <EmptyTitle>Margin Rules</EmptyTitle>
          <EmptyDescription>
            Margin rules allow you to better or worsen the pricing of a loan based on conditions you define.
          </EmptyDescription>
        </EmptyHeader>
        <Show when="mayAdminister">
          <EmptyContent>
            <Button onClick={openNewMarginRule}>
              <Plus /> New Margin Rule
            </Button>
          </EmptyContent>
        </Show>
      </Empty>
    );
  return (
    <>
      <ChangedBy who="mayAdminister" />
      <SettingsCard>
        <SettingsCardPanel>
          <SettingsCardList>
            {list.rows.map((rule) => (
              <MarginRule key={rule._id} rule={rule} />
            ))}
          </SettingsCardList>
        </SettingsCardPanel>
        {list.hasMore && <LoadMore label="Loading margin rules" canLoad={list.canLoadMore} onLoad={list.loadMore} />}
        <Show when="mayAdminister">
          <SettingsCardFooter>
            <Button variant="ghost" size="sm" onClick={openNewMarginRule}>
              <Plus /> New Margin Rule
            </Button>
          </SettingsCardFooter>
        </Show>
      </SettingsCard>
    </>
  );
}
