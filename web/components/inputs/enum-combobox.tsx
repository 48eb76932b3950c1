import { Field, FieldLabel } from "@velto/ui/components/field";
import { SelectButton } from "@velto/ui/components/select";
import { OptionPicker, type PickerOption } from "./option-picker";

interface EnumComboboxProps<Value extends string> {
  label: string;
  options: readonly (PickerOption & { value: Value })[];
  /** If no option has this value, the field is empty. */
  value: string | undefined;
  onValueChange: (value: Value) => void;
}

/** Chooses one of many values, with a search. The value can be changed, but not removed. */
export function EnumCombobox<Value extends string>({ label, options, value, onValueChange }: EnumComboboxProps<Value>) {
  return (
    <Field className="w-full">
      <FieldLabel>{label}</FieldLabel>
      <OptionPicker
        label={label}
        placeholder={`Search ${label.toLowerCase()}…`}
        options={options}
        value={value}
        onValueChange={onValueChange}
        trigger={<SelectButton />}
      >
        {options.find((option) => option.value === value)?.label}
      </OptionPicker>
    </Field>
  );
}
