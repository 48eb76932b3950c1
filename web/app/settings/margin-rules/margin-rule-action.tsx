import { ArrowRight16 } from "@velto/ui/components/icons/16px/arrow-right";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { EvaluatedField } from "../loan-condition/evaluated-field";
import { LoanConditionItem } from "../loan-condition/condition-row";
import { LoanNumberInput } from "../loan-condition/loan-number-input";
import type { NewMarginRule } from "./margin-rule-writes";

type Action = NewMarginRule["action"];

/** A rule's action while it is edited. */
export interface ActionDraft {
  type?: Action["type"];
  /** As typed. */
  amount: string;
  unit?: Action["unit"];
}

export const actionTypes = [
  { label: "Worsen Pricing by", value: "worsen" },
  { label: "Improve Pricing by", value: "improve" },
] as const;

const unitsFor = (amount: string) =>
  amount !== "" && Number(amount) === 1
    ? ([
        { label: "Point", value: "points" },
        { label: "Dollar", value: "dollars" },
      ] as const)
    : ([
        { label: "Points", value: "points" },
        { label: "Dollars", value: "dollars" },
      ] as const);

interface MarginRuleActionProps {
  action: ActionDraft;
  loading: Record<keyof ActionDraft, boolean>;
  onChange: (change: Partial<ActionDraft>) => void;
}

export function MarginRuleAction({ action, loading, onChange }: MarginRuleActionProps) {
  return (
    <LoanConditionItem conjunction={<ArrowRight16 aria-hidden="true" className="ms-auto size-4" />}>
      <EvaluatedField name="action.type" loading={loading.type}>
        <Choice
          label="Action"
          placeholder="Select an action"
          items={actionTypes}
          value={action.type}
          onChange={(type) => onChange({ type })}
        />
      </EvaluatedField>
      <EvaluatedField name="action.amount" loading={loading.amount}>
        <LoanNumberInput
          aria-label="Amount"
          placeholder="Enter an amount"
          allowNegative={false}
          unit={action.unit}
          value={action.amount}
          onValueChange={(amount) => onChange({ amount })}
        />
      </EvaluatedField>
      <EvaluatedField name="action.unit" loading={loading.unit} className="max-w-44">
        <Choice
          label="Unit"
          placeholder="Select a unit"
          items={unitsFor(action.amount)}
          value={action.unit}
          onChange={(unit) => onChange({ unit })}
        />
      </EvaluatedField>
    </LoanConditionItem>
  );
}

interface ChoiceProps<Value extends string> {
  label: string;
  placeholder: string;
  items: readonly { label: string; value: Value }[];
  value: Value | undefined;
  onChange: (value: Value) => void;
}

function Choice<Value extends string>({ label, placeholder, items, value, onChange }: ChoiceProps<Value>) {
  return (
    <Select
      items={items}
      value={value ?? null}
      onValueChange={(next) => {
        if (next !== null) onChange(next);
      }}
    >
      <SelectTrigger className="min-w-0!" aria-label={label}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectPopup>
        {items.map((item) => (
          <SelectItem key={item.value} value={item.value}>
            {item.label}
          </SelectItem>
        ))}
      </SelectPopup>
    </Select>
  );
}
