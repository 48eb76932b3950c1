import {
  LOAN_SALES_LABELS,
  LOAN_STAGE_LABELS,
  type LoanSalesMilestone,
  type LoanStage,
} from "@velto/loan/loan-lifecycle";
import { Switch } from "@velto/ui/components/switch";
import { LoanSalesIcon, LoanStageIcon } from "@/app/pipeline/entry/lifecycle-icons";
import { ChipsPicker } from "@/components/inputs/chips-picker";
import { SettingsField, SettingsFields } from "@/components/settings/settings-fields";

export interface StopRules {
  stopOnLeadStages: boolean;
  leadStages: LoanSalesMilestone[];
  stopOnLoanStages: boolean;
  loanStages: LoanStage[];
  stopOnWithdrawnOrDenied: boolean;
  stopOnAppointmentScheduled: boolean;
}

interface StopRulesFieldsProps {
  rules: StopRules;
  /** Called with the changed rule. */
  change: (update: Partial<StopRules>) => void;
}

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

/** When outreach to a borrower ends by itself, in a company or in one of its sequences. */
export function StopRulesFields({ rules, change }: StopRulesFieldsProps) {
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
