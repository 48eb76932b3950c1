import type { ComponentProps } from "react";
import { Popover } from "./popover";

type PopupProps = ComponentProps<typeof Popover.Popup> &
  Pick<ComponentProps<typeof Popover.Positioner>, "align" | "alignOffset" | "side">;

function Popup({ side, align, alignOffset, ...props }: PopupProps) {
  return (
    <Popover.Portal>
      <Popover.Positioner {...{ side, align, alignOffset }}>
        <Popover.Popup {...props} />
      </Popover.Positioner>
    </Popover.Portal>
  );
}

/** The popover in three parts. */
export const Floater = { Root: Popover.Root, Trigger: Popover.Trigger, Popup };
