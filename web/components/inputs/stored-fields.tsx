import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input, type InputProps } from "@velto/ui/components/input";
import { Label } from "@velto/ui/components/label";
import {
  NumberField,
  NumberFieldGroup,
  NumberFieldInput,
  type NumberFieldProps,
  NumberFieldScrubArea,
} from "@velto/ui/components/number-field";
import { Refusal } from "@velto/ui/components/refusal";
import { type Reading, useFormattedInput } from "@velto/ui/hooks/use-formatted-input";
import { useId } from "react";
import { DatePicker } from "./date-picker";

// Fields that save when the member leaves them. An untouched field follows the stored value and saves nothing. Typed
// text stays until it is stored, also after a refusal.

interface StoredField<Value> {
  label: string;
  /** Resolves to whether the value was stored. */
  onSave: (value: Value) => Promise<boolean>;
}

type StoredTextProps = StoredField<string> &
  Omit<InputProps, "value" | "defaultValue" | "onValueChange" | "onValueCommitted"> & {
    value: string | undefined;
    /** Formats the text when the member leaves the field; it is stored in this form. */
    format?: (text: string) => string;
    /** Reads the text, or explains what to type instead. A refused text stays in the field and isn't stored. */
    read?: (text: string) => Reading<string>;
  };

const asItIs = (text: string) => text;

export function StoredText({
  label,
  value = "",
  onSave,
  format = asItIs,
  read = (text) => ({ value: text }),
  ...props
}: StoredTextProps) {
  const refusalId = useId();
  const { inputProps, refusal } = useFormattedInput<string>({
    value,
    format,
    parse: read,
    settle: format,
    onValueCommitted: onSave,
  });
  return (
    <Field className="w-full">
      <FieldLabel>{label}</FieldLabel>
      <Input
        {...props}
        {...inputProps}
        aria-invalid={refusal ? true : undefined}
        aria-describedby={refusal && refusalId}
      />
      <Refusal id={refusalId}>{refusal}</Refusal>
    </Field>
  );
}

const DOLLARS = { style: "currency", currency: "USD" } as const;

type StoredAmountProps = StoredField<number> &
  Omit<NumberFieldProps, "value" | "onValueCommitted"> & {
    value: number | undefined;
    /** Whether dragging the label changes the number. */
    canScrub?: boolean;
    /** Amounts can't be removed. An emptied field reports an error, shows the stored amount again, or stores zero. */
    whenEmptied?: "refuse" | "restore" | "zero";
  };

/** In dollars, never negative. */
export function StoredAmount({
  label,
  value,
  onSave,
  canScrub = false,
  whenEmptied = "refuse",
  ...props
}: StoredAmountProps) {
  const id = useId();
  const save = (amount: number | null) => {
    if (amount !== null) return onSave(amount);
    return whenEmptied === "zero" ? onSave(0) : Promise.resolve(true);
  };
  return (
    <NumberField
      id={id}
      min={0}
      isNeeded={whenEmptied === "refuse"}
      format={DOLLARS}
      {...props}
      value={value ?? null}
      onValueCommitted={save}
    >
      {canScrub ? <NumberFieldScrubArea label={label} /> : <Label htmlFor={id}>{label}</Label>}
      <NumberFieldGroup>
        <NumberFieldInput className="px-[11px] text-start" />
      </NumberFieldGroup>
    </NumberField>
  );
}

/** "2024-05-01", or an empty text once the date is cleared. */
export function StoredDate({ label, value = "", onSave }: StoredField<string> & { value: string | undefined }) {
  return (
    <div className="flex w-full flex-col gap-2">
      {/* The picker labels its input itself. */}
      <span aria-hidden="true" className="text-sm/4 font-medium select-none">
        {label}
      </span>
      <DatePicker label={label} isLive value={value} onValueCommitted={onSave} />
    </div>
  );
}
