import { api } from "@velto/backend/convex/_generated/api";
import {
  LOAN_SALES_LABELS,
  LOAN_STAGE_LABELS,
  type LoanSalesMilestone,
  type LoanStage,
} from "@velto/loan/loan-lifecycle";
import { Switch } from "@velto/ui/components/switch";
import type { FunctionArgs } from "convex/server";
import { LoanSalesIcon, LoanStageIcon } from "@/app/pipeline/entry/lifecycle-icons";
import { ChipsPicker } from "@/components/inputs/chips-picker";
import { SettingsField, SettingsFields } from "@/components/settings/settings-fields";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";

type Update = FunctionArgs<typeof api.engagementRules.update>["update"];

const salesStageItems = Object.entries(LOAN_SALES_LABELS).map(([value, label]) => ({
  value: value as LoanSalesMilestone,
  label,
  icon: <LoanSalesIcon milestone={value as LoanSalesMilestone} />,
}));
const loanStageItems = Object.entries(LOAN_STAGE_LABELS).map(([value, label]) => ({
  value: value as LoanStage,
  label,
  icon: <LoanStageIcon stage={value as LoanStage} />,
}));

/** When outreach to a borrower ends by itself. Each change is saved when it is made. */
export function RulesOfEngagementPageClient() {
  const rules = useFastQuery(api.engagementRules.getMine);
  const save = useSave(api.engagementRules.update, {
    title: "Couldn't Save Engagement Rules",
    advice: "Try changing the setting again.",
    shown: () => rules,
    show: (store, { update }) => {
      const shown = store.getQuery(api.engagementRules.getMine, {});
      if (shown) store.setQuery(api.engagementRules.getMine, {}, { ...shown, ...update });
    },
  });
  const change = (update: Update) => void save({ update });
  return (
    <SettingsFields title="Stop outreach when…">
      <SettingsField
        label="Lead stages are reached"
        below={
          <ChipsPicker
            label="Select lead stages…"
            items={salesStageItems}
            chosen={rules.leadStages}
            onChange={(leadStages) => change({ leadStages })}
          />
        }
      >
        <Switch checked={rules.stopOnLeadStages} onCheckedChange={(isOn) => change({ stopOnLeadStages: isOn })} />
      </SettingsField>
      <SettingsField
        label="Loan stages are reached"
        below={
          <ChipsPicker
            label="Select loan stages…"
            items={loanStageItems}
            chosen={rules.loanStages}
            onChange={(loanStages) => change({ loanStages })}
          />
        }
      >
        <Switch checked={rules.stopOnLoanStages} onCheckedChange={(isOn) => change({ stopOnLoanStages: isOn })} />
      </SettingsField>
      <SettingsField label="Withdrawn or denied">
        <Switch
          checked={rules.stopOnWithdrawnOrDenied}
          onCheckedChange={(isOn) => change({ stopOnWithdrawnOrDenied: isOn })}
        />
      </SettingsField>
      <SettingsField label="An appointment is scheduled">
        <Switch
          id="stop-on-appointment-scheduled"
          checked={rules.stopOnAppointmentScheduled}
          onCheckedChange={(isOn) => change({ stopOnAppointmentScheduled: isOn })}
        />
      </SettingsField>
    </SettingsFields>
  );
}
