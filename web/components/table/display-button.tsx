import { useFormatForDisplay } from "@tanstack/react-hotkeys";
import { Button } from "@velto/ui/components/button";
import { SettingsSliderHorizontal16 } from "@velto/ui/components/icons/16px/settings-slider-hor";
import { Kbd, KbdGroup } from "@velto/ui/components/kbd";
import { Popover } from "@velto/ui/components/popover";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { useRef, useState } from "react";
import { useKey } from "@/lib/keys/use-key";
import { ViewOptions } from "./view-options";

const SHORTCUT = "Shift+V";

export type DisplayButtonProps = {
  /** Returns to the view's own grouping and order. */
  onReset?: () => void;
};

/** Opens the display options of the surrounding table. */
export function DisplayButton({ onReset }: DisplayButtonProps) {
  const [open, setOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const formatForDisplay = useFormatForDisplay();
  useKey(SHORTCUT, () => setOpen(true), { control: trigger });
  return (
    <Popover.Root open={open} onOpenChange={setOpen}>
      <Tip>
        <TipTrigger
          render={
            <Popover.Trigger
              ref={trigger}
              aria-label="Display options"
              data-shortcut-key={SHORTCUT}
              render={<Button variant="outline" size="icon-sm" />}
            />
          }
        >
          <SettingsSliderHorizontal16 />
        </TipTrigger>
        <TipPopup side="bottom">
          Show display options{" "}
          <KbdGroup>
            {formatForDisplay(SHORTCUT, { parts: true }).map((key) => (
              <Kbd key={key}>{key}</Kbd>
            ))}
          </KbdGroup>
        </TipPopup>
      </Tip>
      <Popover.Portal>
        <Popover.Positioner side="bottom" align="end">
          <Popover.Popup className="flex w-72 max-w-[calc(100vw-2rem)] flex-col gap-3">
            <Popover.Title>Display</Popover.Title>
            <ViewOptions />
            {onReset && (
              <Button variant="ghost" size="sm" className="self-end" onClick={onReset}>
                Use view defaults
              </Button>
            )}
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
