import { api } from "@velto/backend/convex/_generated/api";
import { formatBrokerCompensation, formatBrokerCompensationScope } from "@velto/pricing/broker-compensation";
import { Button } from "@velto/ui/components/button";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { segmentedControlItemVariants, segmentedControlRootClassName } from "@velto/ui/components/segmented-control";
import { localFormat } from "@velto/utils/local-format";
import { useDeferredValue, useState } from "react";
import {
  SettingsCard,
  SettingsCardAction,
  SettingsCardHeader,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowDescription,
  SettingsCardRowTitle,
  SettingsCardTitle,
} from "@/components/settings/settings-card";
import { isPendingId } from "@/lib/data/optimistic";
import { useFastQuery } from "@/lib/data/queries";
import type { Agreement } from "./compensation-writes";
import { openBrokerCompensation } from "./open-broker-compensation";

const VIEWS = [
  { label: "Current", archived: false },
  { label: "Archived", archived: true },
];

const localDate = localFormat({ month: "numeric", day: "numeric", year: "2-digit" });

export function BrokerCompensationCard({ investorNmlsId }: { investorNmlsId: string }) {
  const [viewArchived, setViewArchived] = useState(false);
  const shown = useDeferredValue(viewArchived);
  const agreements = useFastQuery(api.brokerCompensations.listForInvestor, { investorNmlsId, viewArchived: shown });
  return (
    <SettingsCard>
      <SettingsCardHeader>
        <SettingsCardTitle>Broker Compensation</SettingsCardTitle>
        <SettingsCardAction className="flex items-center gap-2">
          <div role="group" aria-label="Agreements" className={segmentedControlRootClassName}>
            {VIEWS.map(({ label, archived }) => (
              <button
                key={label}
                type="button"
                aria-pressed={archived === viewArchived}
                data-pressed={archived === viewArchived ? "" : undefined}
                className={segmentedControlItemVariants({ state: "pressed", size: "sm" })}
                onClick={() => setViewArchived(archived)}
              >
                {label}
              </button>
            ))}
          </div>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label="New Compensation Agreement"
            onClick={() => openBrokerCompensation({ investorNmlsId })}
          >
            <Plus />
          </Button>
        </SettingsCardAction>
      </SettingsCardHeader>
      <SettingsCardPanel>
        <SettingsCardList>
          {agreements.map((agreement) => (
            <AgreementRow key={agreement._id} agreement={agreement} />
          ))}
          {agreements.length === 0 && (
            <SettingsCardRow>
              <SettingsCardRowTitle>
                {shown ? "No Archived Agreements" : "No Compensation Agreements"}
              </SettingsCardRowTitle>
            </SettingsCardRow>
          )}
        </SettingsCardList>
      </SettingsCardPanel>
    </SettingsCard>
  );
}

function AgreementRow({ agreement }: { agreement: Agreement }) {
  const teams = useFastQuery(api.teams.getMine, {});
  const { investorNmlsId, effectiveDate, isArchived, _id } = agreement;
  const [share, bounds] = formatBrokerCompensation(agreement).split("  ");
  return (
    <SettingsCardRow>
      <div className="min-w-0">
        <SettingsCardRowTitle>
          {share} {bounds && <span className="text-muted-foreground">{bounds}</span>}
        </SettingsCardRowTitle>
        <SettingsCardRowDescription>
          {localDate.format(new Date(effectiveDate))} · {formatBrokerCompensationScope(agreement, teams)}
        </SettingsCardRowDescription>
      </div>
      {!isArchived && (
        <Button
          variant="ghost"
          size="sm"
          disabled={isPendingId(_id)}
          onClick={() => openBrokerCompensation({ investorNmlsId, agreement })}
        >
          <Plus /> New Agreement
        </Button>
      )}
    </SettingsCardRow>
  );
}
