import { type LoanOperator, operatorLabels, optionLabels } from "@velto/pricing/margin-rules/condition-labels";
import { Input } from "@velto/ui/components/input";
import { Select, SelectButton, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { SELECT_ON_ENTRY } from "@velto/ui/lib/input/select-on-entry";
import { OptionPicker } from "@/components/inputs/option-picker";
import { LOAN_FIELDS, loanField, type LoanField, operatorsOf, testsPresence } from "./condition-draft";
import { LoanNumberInput } from "./loan-number-input";

interface PickerProps<Value> {
  value: Value | undefined;
  onValueChange: (value: Value) => void;
  disabled?: boolean;
}

const FIELD_OPTIONS = LOAN_FIELDS.map((value) => ({ value, label: loanField(value).label }));

export function LoanConditionItemField({ value, onValueChange, disabled }: PickerProps<LoanField>) {
  const label = value && loanField(value).label;
  return (
    <OptionPicker
      label="Fields"
      searchLabel="Search Fields"
      placeholder="Search fields…"
      noneFound="No fields found."
      options={FIELD_OPTIONS}
      value={value}
      onValueChange={onValueChange}
      trigger={
        <SelectButton
          aria-label={label ? `Condition Field: ${label}` : "Condition Field"}
          data-placeholder={label ? undefined : ""}
          disabled={disabled}
        />
      }
    >
      {label ?? "Select a field"}
    </OptionPicker>
  );
}

interface OperatorProps extends PickerProps<LoanOperator> {
  field: LoanField;
}

export function LoanConditionItemOperator({ field, value, onValueChange, disabled }: OperatorProps) {
  const items = operatorsOf(field).map((operator) => ({
    value: operator,
    label: operatorLabels[operator].toLowerCase(),
  }));
  return (
    <Select
      items={items}
      value={value ?? null}
      disabled={disabled}
      onValueChange={(next) => {
        if (next) onValueChange(next);
      }}
    >
      <SelectTrigger className="min-w-0!" aria-label="Condition Operator">
        <SelectValue placeholder="Select an operator" />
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

interface ValueProps {
  field: LoanField;
  operator: LoanOperator;
  values: readonly string[];
  onValueChange: (values: string[]) => void;
  disabled?: boolean;
}

/** The value of a condition: none, an option, a number, a range or a list. */
export function LoanConditionItemValue({ field, operator, values, onValueChange, disabled }: ValueProps) {
  const { label, kind, unit } = loanField(field);
  const takesList = operator === "in" || operator === "notIn";
  if (testsPresence(operator)) return null;
  if (kind === "enum") return <OptionValue {...{ field, values, onValueChange, disabled, takesList }} />;
  const number = { unit, disabled };

  if (operator === "between") {
    const [minimum = "", maximum = ""] = values;
    return (
      <div className="grid grid-cols-[1fr_auto_1fr] items-center gap-2">
        <LoanNumberInput
          {...number}
          aria-label={`${label} Minimum`}
          placeholder="Minimum"
          value={minimum}
          onValueChange={(next) => onValueChange([next, maximum])}
        />
        <span className="text-muted-foreground">to</span>
        <LoanNumberInput
          {...number}
          aria-label={`${label} Maximum`}
          placeholder="Maximum"
          value={maximum}
          onValueChange={(next) => onValueChange([minimum, next])}
        />
      </div>
    );
  }
  if (!takesList)
    return (
      <LoanNumberInput
        {...number}
        aria-label={`${label} Value`}
        placeholder="Enter a value"
        // Several numbers don't fit a single value, and the program can't know which one the member wants.
        value={values.length === 1 ? values[0]! : ""}
        onValueChange={(next) => onValueChange([next])}
      />
    );
  if (unit === "dollars")
    return (
      <LoanNumberInput
        {...number}
        multiple
        aria-label={`${label} Values (Semicolon-Separated)`}
        placeholder="Values, separated by semicolons"
        value={values.join(";")}
        onValueChange={(next) => onValueChange(next === "" ? [] : next.split(";"))}
      />
    );
  return (
    <Input
      {...SELECT_ON_ENTRY}
      disabled={disabled}
      aria-label={`${label} Values (Comma-Separated)`}
      placeholder="Values, separated by commas"
      value={values.join(",")}
      onValueChange={(next) => onValueChange(next === "" ? [] : next.split(","))}
    />
  );
}

function OptionValue({
  field,
  values,
  onValueChange,
  disabled,
  takesList,
}: Omit<ValueProps, "operator"> & { takesList: boolean }) {
  const { label, options = [] } = loanField(field);
  const items = options.map((value) => ({ value, label: optionLabels[field]?.[value] ?? value }));
  const trigger = (
    <SelectTrigger className="min-w-0!" aria-label={`${label} Value`}>
      <SelectValue placeholder={takesList ? "Select values" : "Select a value"} />
    </SelectTrigger>
  );
  const popup = (
    <SelectPopup alignItemWithTrigger={false}>
      {items.map((item) => (
        // A state is also found by its two letters.
        <SelectItem key={item.value} value={item.value} data-code={item.value.toLowerCase()}>
          {item.label}
        </SelectItem>
      ))}
    </SelectPopup>
  );
  return takesList ? (
    <Select items={items} multiple disabled={disabled} value={[...values]} onValueChange={onValueChange}>
      {trigger}
      {popup}
    </Select>
  ) : (
    <Select
      items={items}
      disabled={disabled}
      value={values.length === 1 ? values[0]! : null}
      onValueChange={(next) => onValueChange(next === null ? [] : [next])}
    >
      {trigger}
      {popup}
    </Select>
  );
}
