import { Field, FieldLabel } from "@velto/ui/components/field";
import { SegmentedChoice, type SegmentedChoiceProps } from "@/components/inputs/segmented-choice";
import { useFieldBinding } from "./binding";

export type SegmentedControlFieldProps = Pick<SegmentedChoiceProps<string>, "items" | "label">;

export function SegmentedControlField({ items, label }: SegmentedControlFieldProps) {
  const { value, change, root } = useFieldBinding<string>();
  return (
    <Field {...root}>
      <FieldLabel className="sr-only">{label}</FieldLabel>
      <SegmentedChoice label={label} items={items} value={value} onValueChange={change} />
    </Field>
  );
}
