/*
 * Shows the icon picker with no value, an icon, an emoji and a disabled icon, then draws every
 * available icon in a grid. Picker samples and grid cells share one helper that turns a list
 * position and a colour into a value.
 */
import { IconPicker, IconPickerPopup, IconPickerTrigger } from "@velto/ui/components/icon-picker";
import { PICKER_ICON_ITEMS } from "@velto/ui/components/icon-picker/icons";
import { IconPickerIcon, type IconPickerValue } from "@velto/ui/components/icon-picker/value";
import { Input } from "@velto/ui/components/input";
import { getIconPickerColors, ICON_PICKER_COLORS } from "@velto/ui/lib/pictures/icon-picker-colors";
import { useState } from "react";
import type { GallerySection } from "../section";

/**
 * The label fills the name input only at mount, with "New View" for a null value; later picks
 * change the icon and leave the name alone.
 */
function Picker({ initial, disabled }: { initial: IconPickerValue | null; disabled?: boolean }) {
  const [value, setValue] = useState(initial);
  return (
    <div className="flex w-72 items-center gap-2">
      <IconPicker value={value} onValueChange={setValue} disabled={disabled}>
        <IconPickerTrigger />
        <IconPickerPopup />
      </IconPicker>
      <Input aria-label="View name" defaultValue={value?.label ?? "New View"} disabled={disabled} />
    </div>
  );
}

/**
 * The position must lie within the icon list, since the lookup is asserted. Both display colours
 * are derived from the source colour, which is kept next to them.
 */
const icon = (at: number, sourceColor: string): IconPickerValue => {
  const { id, label } = PICKER_ICON_ITEMS[at]!;
  const { color, backgroundColor } = getIconPickerColors(sourceColor);
  return { type: "icon", icon: id, label, sourceColor, color, backgroundColor };
};

const ROCKET: IconPickerValue = {
  type: "emoji",
  emoji: "🚀",
  label: "Rocket",
  backgroundColor: getIconPickerColors("#4ea7fc").backgroundColor,
};

/**
 * The remainder cycles through the palette, so the first colour returns once each has been used.
 */
function IconPickers() {
  return (
    <div className="flex flex-col gap-8">
      <div className="flex flex-wrap gap-6">
        <Picker initial={null} />
        <Picker initial={icon(54, "#4cb782")} />
        <Picker initial={ROCKET} />
        <Picker initial={icon(90, "#9b7bea")} disabled />
      </div>
      <div className="grid grid-cols-16 gap-2">
        {PICKER_ICON_ITEMS.map(({ id, label }, at) => (
          <span key={id} title={label}>
            <IconPickerIcon value={icon(at, ICON_PICKER_COLORS[at % ICON_PICKER_COLORS.length]!.value)} />
          </span>
        ))}
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Icon Picker", group: "Controls", Component: IconPickers };
