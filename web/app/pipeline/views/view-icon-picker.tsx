import { IconPicker, IconPickerPopup, IconPickerTrigger } from "@velto/ui/components/icon-picker";
import type { IconPickerValue } from "@velto/ui/components/icon-picker/value";
import { Layers16 } from "@velto/ui/components/icons/16px/layers";

interface ViewIconPickerProps {
  value: IconPickerValue | null;
  onChange: (value: IconPickerValue | null) => void;
}

/** Gives a saved view its face. */
export function ViewIconPicker({ value, onChange }: ViewIconPickerProps) {
  return (
    <IconPicker value={value} onValueChange={onChange}>
      <IconPickerTrigger aria-label="Choose view icon">{value ? undefined : <Layers16 />}</IconPickerTrigger>
      <IconPickerPopup />
    </IconPicker>
  );
}
