import { Field, FieldLabel } from "@velto/ui/components/field";
import {
  NumberField,
  NumberFieldDecrement,
  NumberFieldGroup,
  NumberFieldIncrement,
  NumberFieldInput,
  type NumberFieldProps,
  NumberFieldScrubArea,
} from "@velto/ui/components/number-field";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { cn } from "@velto/ui/lib/parts/cn";
import { createPart } from "@velto/ui/lib/parts/create-part";
import type { ReactNode } from "react";

export const WHOLE_DOLLARS = { style: "currency", currency: "USD", maximumFractionDigits: 0 } as const;
export const DOLLARS = { style: "currency", currency: "USD" } as const;

export interface Choice<Value extends string | number> {
  label: string;
  value: Value;
}

interface ChoiceControlProps<Value extends string | number> {
  id?: string;
  label: ReactNode;
  choices: readonly Choice<Value>[];
  value: Value | undefined;
  onChoose: (value: Value) => void;
  placeholder?: string;
}

/** One of a few values, stored as soon as it is picked. */
export function ChoiceControl<Value extends string | number>(props: ChoiceControlProps<Value>) {
  const { id, label, choices, value, onChoose, placeholder = "" } = props;
  return (
    <Field id={id} className="scroll-mt-6">
      <FieldLabel>{label}</FieldLabel>
      <Select<Value>
        items={choices}
        value={value ?? null}
        onValueChange={(next) => {
          if (next !== null && next !== value) onChoose(next);
        }}
      >
        <SelectTrigger>
          <SelectValue placeholder={placeholder} />
        </SelectTrigger>
        <SelectPopup>
          {choices.map((choice) => (
            <SelectItem key={choice.value} value={choice.value}>
              {choice.label}
            </SelectItem>
          ))}
        </SelectPopup>
      </Select>
    </Field>
  );
}

interface NumberControlProps extends Omit<NumberFieldProps, "value" | "onValueCommitted" | "defaultValue"> {
  label: string;
  value: number | undefined;
  /** Gets what was entered once the field is left; false when it was refused. */
  onCommit?: (value: number | null) => Promise<boolean> | undefined;
  isLabelHidden?: boolean;
}

/** A stored number. A refused entry gives way to it again, unless the member is typing something else already. */
export function NumberControl({ label, value, onCommit, isLabelHidden, ...props }: NumberControlProps) {
  return (
    <NumberField {...props} value={value ?? null} onValueCommitted={(next) => onCommit?.(next)?.then(() => true)}>
      <NumberFieldScrubArea label={label} className={cn(isLabelHidden && "sr-only")} />
      <NumberFieldGroup>
        <NumberFieldDecrement aria-label={`Decrease ${label}`} />
        <NumberFieldInput />
        <NumberFieldIncrement aria-label={`Increase ${label}`} />
      </NumberFieldGroup>
    </NumberField>
  );
}

/** Two columns, one where there is no room. */
export const ControlGrid = createPart(
  "ControlGrid",
  "div",
  "control-grid",
  "grid grid-cols-2 items-start gap-5 @max-sm/column:grid-cols-1",
);

export const RegionFault = ({ children }: { children: ReactNode }) =>
  children ? (
    <p role="alert" className="mt-4 text-sm text-destructive-foreground">
      {children}
    </p>
  ) : null;
