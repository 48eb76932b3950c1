import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { ChevronDownSmall } from "@velto/ui/components/icons/16px/chevron-down-small";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { SquareArrowTopRight16 } from "@velto/ui/components/icons/16px/square-arrow-top-right";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { StatusDot } from "@velto/ui/components/status-dot";
import { useAction } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { ChangedBy } from "@/components/settings/changeable";
import {
  SettingsCard,
  SettingsCardHeader,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowContent,
  SettingsCardRowDescription,
  SettingsCardRowTitle,
  SettingsCardTitle,
} from "@/components/settings/settings-card";
import { useFastQuery } from "@/lib/data/queries";
import { showFailure } from "@/lib/data/show-failure";
import { followLink } from "@/lib/navigation/location";
import { DO_PORTAL_ADDRESS } from "@/lib/public-addresses";
import { useRights } from "@/lib/rights/use-rights";
import type { OrgConnection } from "./connection-writes";
import { INTEGRATIONS } from "./definitions";
import { useDisconnect } from "./disconnect";
import { openFannieMae } from "./open-integration";

const useConnection = () => useFastQuery(api.orgConnections.getByKind, { kind: "fannie-mae" }) ?? undefined;

export function FannieEnableButton() {
  const connection = useConnection();
  const { mayConnectServices } = useRights();
  if (connection?.status === "healthy") return null;
  return (
    <Button size="lg" disabled={!mayConnectServices} onClick={() => openFannieMae(connection, INTEGRATIONS.fannieMae)}>
      Enable
    </Button>
  );
}

export function FannieMaePageClient() {
  const connection = useConnection();
  const config = connection?.config.kind === "fannie-mae" && "username" in connection.config ? connection.config : null;
  const isOn = connection?.status === "healthy" && config !== null;
  return (
    <>
      <ChangedBy who="mayConnectServices" />
      <SettingsCard>
        <SettingsCardHeader>
          <SettingsCardTitle>Connections</SettingsCardTitle>
        </SettingsCardHeader>
        {isOn && (
          <SettingsCardPanel>
            <SettingsCardList>
              <SettingsCardRow>
                <SettingsCardRowContent>
                  <SettingsCardRowTitle>Desktop Originator</SettingsCardRowTitle>
                  <SettingsCardRowDescription>Connected as {config.username}</SettingsCardRowDescription>
                </SettingsCardRowContent>
                <ConnectionMenu connection={connection} />
              </SettingsCardRow>
            </SettingsCardList>
          </SettingsCardPanel>
        )}
      </SettingsCard>
      {/* Each login has its own list of lenders. */}
      {isOn && (
        <LendersCard
          key={config.username}
          connection={connection}
          lenders={"lenders" in config ? config.lenders : undefined}
        />
      )}
    </>
  );
}

function ConnectionMenu({ connection }: { connection: OrgConnection }) {
  const { mayConnectServices } = useRights();
  const confirm = useDisconnect(connection, "Fannie Mae");
  return (
    <MenuRoot>
      <MenuTrigger render={<Button variant="ghost" />}>
        <StatusDot status="READY" />
        Connected
        <ChevronDownSmall />
      </MenuTrigger>
      <MenuPortal>
        <MenuPositioner align="end">
          <MenuPopup>
            <MenuItem onClick={() => followLink(DO_PORTAL_ADDRESS)}>
              <SquareArrowTopRight16 data-slot="icon" />
              <MenuLabel>Configure in DO Portal</MenuLabel>
            </MenuItem>
            <MenuSeparator />
            <MenuItem danger disabled={!mayConnectServices} onClick={confirm}>
              <Cross data-slot="icon" />
              <MenuLabel>Disconnect…</MenuLabel>
            </MenuItem>
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

type Lenders = FunctionReturnType<typeof api.fannieMaeNode.syncLenders>;

const areSame = (a: Lenders, b: Lenders | undefined) =>
  a.length === b?.length &&
  a.every(({ institutionId, name }, place) => b[place]?.institutionId === institutionId && b[place].name === name);

function LendersCard({ connection, lenders }: { connection: OrgConnection; lenders: Lenders | undefined }) {
  const { mayConnectServices } = useRights();
  const retrieve = useAction(api.fannieMaeNode.syncLenders);
  const [syncInFlight, setSyncInFlight] = useState(false);
  const [syncedLenders, setSyncedLenders] = useState<Lenders>();
  // Once the list has arrived, later changes of it are no reason to wait.
  if (syncedLenders && areSame(syncedLenders, lenders)) setSyncedLenders(undefined);
  const syncing = syncInFlight || syncedLenders !== undefined;

  const sync = async () => {
    if (syncing) return;
    setSyncInFlight(true);
    try {
      setSyncedLenders(await retrieve({ connectionId: connection._id }));
    } catch (error) {
      showFailure({ title: "Couldn't Sync Lenders", advice: "Check your Fannie Mae connection & try again." }, error);
    }
    setSyncInFlight(false);
  };
  return (
    <SettingsCard>
      <SettingsCardHeader>
        <SettingsCardTitle>Lenders</SettingsCardTitle>
      </SettingsCardHeader>
      <SettingsCardPanel>
        {lenders && lenders.length > 0 ? (
          <SettingsCardList role="list" aria-label="DO lenders">
            {lenders.map(({ institutionId, name }) => (
              <SettingsCardRow key={institutionId} role="listitem">
                <SettingsCardRowContent>
                  <SettingsCardRowTitle>{name}</SettingsCardRowTitle>
                  <SettingsCardRowDescription>Institution ID: {institutionId}</SettingsCardRowDescription>
                </SettingsCardRowContent>
              </SettingsCardRow>
            ))}
          </SettingsCardList>
        ) : (
          <SettingsCardList>
            <SettingsCardRow>
              <p aria-live="polite">
                {syncing
                  ? "Retrieving your DO lenders."
                  : lenders
                    ? "Your DO account has no sponsoring lenders."
                    : "Retrieve the sponsoring lenders for your DO account."}
              </p>
              <Button variant="outline" loading={syncing} disabled={!mayConnectServices} onClick={() => void sync()}>
                {syncing ? "Syncing Lenders" : "Sync Lenders"}
              </Button>
            </SettingsCardRow>
          </SettingsCardList>
        )}
      </SettingsCardPanel>
    </SettingsCard>
  );
}
