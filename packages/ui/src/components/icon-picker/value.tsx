import type { ComponentProps, CSSProperties } from "react";
import { cn } from "../../lib/parts/cn";
import { isHexColor, NEUTRAL_COLOR, type ThemedColor } from "../../lib/pictures/icon-picker-colors";
import type { Icon } from "../icons/create-icon";
import { isPickerIcon, PICKER_ICONS } from "./icons";

/** What a member picked. It is saved as it stands, with its colours for both themes. */
export type IconPickerValue =
  | {
      type: "icon";
      /** One of the names of the icon table. */
      icon: string;
      label: string;
      /** The colour from which the others are made. */
      sourceColor: string;
      color: ThemedColor;
      backgroundColor: ThemedColor;
    }
  | { type: "emoji"; emoji: string; label: string; backgroundColor: ThemedColor };

/** Saved colours come from other members too: what isn't a plain colour never reaches a style. */
const readColor = (color: string) => (isHexColor(color) ? color : NEUTRAL_COLOR);

export type IconPickerIconProps = ComponentProps<"span"> & { value?: IconPickerValue | null };

/** A picked icon or emoji on its square. */
export function IconPickerIcon({ value, className, style, ...props }: IconPickerIconProps) {
  const background = value?.backgroundColor;
  const color = value?.type === "icon" ? value.color : undefined;
  const Glyph = (
    value?.type === "icon" && isPickerIcon(value.icon) ? PICKER_ICONS[value.icon] : PICKER_ICONS.IconPickelball
  ) as Icon;
  const colors = {
    "--icon-background-light": background ? readColor(background.light) : "transparent",
    "--icon-background-dark": background ? readColor(background.dark) : "transparent",
    "--icon-color-light": color ? readColor(color.light) : "currentColor",
    "--icon-color-dark": color ? readColor(color.dark) : "currentColor",
  };
  return (
    <span
      data-slot="icon-picker-icon"
      className={cn(
        "inline-flex size-7 shrink-0 items-center justify-center rounded-md bg-(--icon-background-light) text-base leading-none text-(color:--icon-color-light) dark:bg-(--icon-background-dark) dark:text-(color:--icon-color-dark) [&_svg]:opacity-100",
        className,
      )}
      style={{ ...colors, ...style } as CSSProperties}
      {...props}
      aria-hidden="true"
    >
      {value?.type === "emoji" ? value.emoji : <Glyph className="size-4" />}
    </span>
  );
}
