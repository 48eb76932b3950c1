import { useLayoutEffect, useMemo, useRef, useState } from "react";
import { cn } from "../../lib/parts/cn";
import { getIconPickerColors, ICON_PICKER_COLORS, NEUTRAL_COLOR } from "../../lib/pictures/icon-picker-colors";
import { Checkmark } from "../icons/16px/checkmark";
import { Separator } from "../separator";
import { IconPickerColorPanel } from "./color-panel";
import { useIconPicker } from "./context";
import { PICKER_ICON_ITEMS } from "./icons";
import { PickerGrid, type PickerItem } from "./picker-grid";
import { IconPickerIcon } from "./value";

const SWATCH =
  "relative flex size-6 shrink-0 cursor-default items-center justify-center rounded-full touch-area outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-offset-2 focus-visible:ring-offset-popover disabled:opacity-64";

/** The tab of icons, all drawn in the colour that the next choice takes. */
export function IconPanel() {
  const { value, change, disabled } = useIconPicker();
  const [held, setHeld] = useState<string>(NEUTRAL_COLOR);
  const [previewed, setPreviewed] = useState<string>();
  const [custom, setCustom] = useState(false);
  const customButton = useRef<HTMLButtonElement>(null);

  // The button moves from one row to the other. It is focused at once, or the popup would take the lost focus.
  const drawn = useRef(custom);
  useLayoutEffect(() => {
    if (drawn.current !== custom) customButton.current?.focus();
    drawn.current = custom;
  }, [custom]);

  const icon = value?.type === "icon" ? value : undefined;
  const committed = icon?.sourceColor ?? held;
  const sourceColor = previewed ?? committed;
  const { adjusted, color, backgroundColor } = useMemo(() => getIconPickerColors(sourceColor), [sourceColor]);

  const commit = (next: string) => {
    setPreviewed(undefined);
    setHeld(next);
    if (!icon) return;
    const colors = getIconPickerColors(next);
    change({ ...icon, sourceColor: next, color: colors.color, backgroundColor: colors.backgroundColor });
  };

  const items = useMemo(
    () =>
      PICKER_ICON_ITEMS.map(({ id, label }): PickerItem => ({
        id,
        label,
        content: (
          <IconPickerIcon
            value={{ type: "icon", icon: id, label, sourceColor, color, backgroundColor }}
            className="size-8 rounded-lg [&_svg]:size-5"
          />
        ),
      })),
    [sourceColor, color, backgroundColor],
  );

  const trigger = (
    <button
      ref={customButton}
      type="button"
      aria-label="Custom color"
      title="Custom color"
      aria-expanded={custom}
      data-custom-color={custom ? "" : undefined}
      disabled={disabled}
      className={cn(
        SWATCH,
        "bg-[conic-gradient(#eb5757,#f2c94c,#4cb782,#4ea7fc,#9b7bea,#eb5757)] data-custom-color:ring-2 data-custom-color:ring-ring data-custom-color:ring-offset-2 data-custom-color:ring-offset-popover",
      )}
      onClick={() => {
        setCustom(!custom);
      }}
    />
  );

  return (
    <>
      {custom ? (
        <IconPickerColorPanel
          value={committed}
          {...{ adjusted, disabled, trigger }}
          onPreview={setPreviewed}
          onCommit={commit}
        />
      ) : (
        <div className="flex h-8 shrink-0 items-center gap-2.5 px-0.5">
          {ICON_PICKER_COLORS.map(({ label, value: preset }) => {
            const pressed = sourceColor.toLowerCase() === preset;
            return (
              <button
                key={preset}
                type="button"
                aria-label={`${label} icon color`}
                title={label}
                aria-pressed={pressed}
                disabled={disabled}
                className={cn(SWATCH, "text-white")}
                style={{ backgroundColor: preset }}
                onClick={() => commit(preset)}
              >
                {pressed && <Checkmark aria-hidden="true" className="size-3.5" />}
              </button>
            );
          })}
          <Separator orientation="vertical" className="mx-0.5 my-1.5" />
          {trigger}
        </div>
      )}
      <PickerGrid
        kind="icons"
        items={items}
        selected={icon?.icon}
        onSelect={({ id, label }) =>
          change({ type: "icon", icon: id, label, sourceColor, color, backgroundColor }, true)
        }
      />
    </>
  );
}
