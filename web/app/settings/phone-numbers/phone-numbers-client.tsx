import { Button } from "@velto/ui/components/button";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { InputGroup, InputGroupAddon, InputGroupInput } from "@velto/ui/components/input-group";
import { Tabs, TabsList, TabsPanel, TabsTab } from "@velto/ui/components/tabs";
import { Suspense, useState } from "react";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { ListBoundary } from "@/components/list/list-boundary";
import { SettingsCard, SettingsCardList, SettingsCardPanel } from "@/components/settings/settings-card";
import { useRights } from "@/lib/rights/use-rights";
import type { NumberPool } from "./number-caches";
import { NumberList } from "./number-list";
import { openPurchaseNumber } from "./open-number-dialogs";
import { PhoneNumbersListLoading } from "./phone-numbers-loading";
import { usePurchaseTelephonyNumber } from "./use-purchases";

const POOLS = { personal: "Assigned", system: "System" } as const satisfies Record<NumberPool, string>;

export function SettingsPhoneNumbersPageClient() {
  const { mayAdminister: canManage } = useRights();
  const [type, setType] = useState<NumberPool>("personal");
  const [search, setSearch] = useState("");
  const { markListed, purchaseNumber, purchases } = usePurchaseTelephonyNumber();
  const add = () =>
    openPurchaseNumber(type, (request) => {
      setSearch("");
      globalDialog.close();
      void purchaseNumber(request);
    });
  return (
    <Tabs
      value={type}
      onValueChange={(pool) => {
        if (pool !== "personal" && pool !== "system") return;
        setType(pool);
        setSearch("");
      }}
      className="gap-3.5"
    >
      <div className="flex items-center justify-between gap-4">
        <TabsList aria-label="Phone Number Pool">
          <TabsTab value="personal">{POOLS.personal}</TabsTab>
          <TabsTab value="system">{POOLS.system}</TabsTab>
        </TabsList>
        {canManage && (
          <Button variant="outline" onClick={add}>
            Add Number
          </Button>
        )}
      </div>
      <SettingsCard>
        <SettingsCardPanel>
          <SettingsCardList>
            <div className="p-3.5">
              <InputGroup>
                <InputGroupInput
                  type="search"
                  aria-label="Search Phone Numbers"
                  placeholder="Search numbers or people…"
                  value={search}
                  onValueChange={(text) => setSearch(text)}
                />
                <InputGroupAddon align="inline-end">
                  <MagnifyingGlass aria-hidden="true" />
                </InputGroupAddon>
              </InputGroup>
            </div>
            <TabsPanel value={type}>
              <ListBoundary title="Couldn't Show Phone Numbers" request={`${type} ${search}`}>
                <Suspense fallback={<PhoneNumbersListLoading />}>
                  <NumberList
                    // A new list for each pool, so that rows of the other pool never appear under this tab.
                    key={type}
                    {...{ canManage, purchases, search, type }}
                    onListed={markListed}
                    onRetry={(purchase) => void purchaseNumber(purchase)}
                  />
                </Suspense>
              </ListBoundary>
            </TabsPanel>
          </SettingsCardList>
        </SettingsCardPanel>
      </SettingsCard>
    </Tabs>
  );
}
