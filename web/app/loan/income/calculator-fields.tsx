import { Field, FieldLabel } from "@velto/ui/components/field";
import { Listbox, ListboxOption } from "@velto/ui/components/listbox";
import type { NumberInputProps } from "@velto/ui/components/number-input";
import { createPart } from "@velto/ui/lib/parts/create-part";
import { StoredDate } from "@/components/inputs/stored-fields";
import { TypedNumber } from "@/components/inputs/typed-number";
import { preloadable } from "@/lib/data/preloadable";

export const FieldGrid = createPart(
  "FieldGrid",
  "div",
  "field-grid",
  "grid grid-cols-2 items-start gap-4 @max-md/column:grid-cols-1",
);

interface ChoiceFieldProps<Value extends string> {
  label: string;
  /** Labels by value, in order. */
  choices: Record<Value, string>;
  value: Value;
  onChange: (value: Value) => void;
}

export function ChoiceField<Value extends string>({ label, choices, value, onChange }: ChoiceFieldProps<Value>) {
  return (
    <Field className="w-full">
      <FieldLabel>{label}</FieldLabel>
      <Listbox<Value>
        value={value}
        onValueChange={(next) => {
          if (next && next !== value) onChange(next);
        }}
      >
        {(Object.keys(choices) as Value[]).map((choice) => (
          <ListboxOption key={choice} value={choice}>
            {choices[choice]}
          </ListboxOption>
        ))}
      </Listbox>
    </Field>
  );
}

interface FigureFieldProps extends Pick<NumberInputProps, "description" | "min" | "max" | "step"> {
  label: string;
  value: number;
  onChange: (value: number) => void;
}

/** A number whose zero is an empty field. */
export const FigureField = preloadable(function FigureField({ value, onChange, ...props }: FigureFieldProps) {
  return (
    <TypedNumber
      {...props}
      noMargin
      className="flex w-full flex-col gap-2"
      hideIncrementDecrement
      textAlign="right"
      value={value || null}
      onValueChange={(next) => onChange(next ?? 0)}
    />
  );
});

interface DateFieldProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
}

export const DateField = preloadable(function DateField({ label, value, onChange }: DateFieldProps) {
  return (
    <StoredDate
      label={label}
      value={value}
      onSave={(date) => {
        onChange(date);
        return Promise.resolve(true);
      }}
    />
  );
});
