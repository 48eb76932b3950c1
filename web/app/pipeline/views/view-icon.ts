import { PICKER_ICON_ITEMS } from "@velto/ui/components/icon-picker/icons";
import type { IconPickerValue } from "@velto/ui/components/icon-picker/value";
import {
  getIconPickerColors,
  ICON_PICKER_COLORS,
  isHexColor,
  NEUTRAL_COLOR,
} from "@velto/ui/lib/pictures/icon-picker-colors";
import type { SavedLoanView } from "./saved-views";

const FALLBACK_ICON = "IconLayersThree";

/** "Layers Three", "layers-three" and "layers_three" name one icon. */
const plain = (text: string): string => text.replace(/[\s_-]/g, "").toLowerCase();

function sourceColorOf(color: string): string {
  const named = ICON_PICKER_COLORS.find(({ label }) => label.toLowerCase() === color.toLowerCase());
  if (named) return named.value;
  return isHexColor(color) ? color : NEUTRAL_COLOR;
}

/** A view's icon as the icon picker knows it; older views have kept only a name and a colour, or an emoji. */
export function getLoanViewIcon(icon: SavedLoanView["icon"]): IconPickerValue | undefined {
  if (!icon) return undefined;
  if ("backgroundColor" in icon) return icon;
  if ("value" in icon) {
    const { backgroundColor } = getIconPickerColors(NEUTRAL_COLOR);
    return { type: "emoji", emoji: icon.value, label: icon.title ?? icon.value, backgroundColor };
  }
  const wanted = plain(icon.title);
  const item = PICKER_ICON_ITEMS.find(({ id, label }) => id.toLowerCase() === wanted || plain(label) === wanted);
  const sourceColor = sourceColorOf(icon.color);
  const { color, backgroundColor } = getIconPickerColors(sourceColor);
  return { type: "icon", icon: item?.id ?? FALLBACK_ICON, label: icon.title, sourceColor, color, backgroundColor };
}
