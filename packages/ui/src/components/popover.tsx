// A panel with an arrow, put together from its parts. `plain-popover` is one of fixed width without an arrow.
import { Popover as PopoverPrimitive } from "@base-ui/react/popover";
import { cn } from "../lib/parts/cn";
import { useReturnFocus } from "../lib/focus/return-focus";
import { keepFromDoubleClick } from "../lib/pointer/double-click";
import { dressPart, type Styled } from "../lib/parts/create-part";
import { PopupArrowGlyph, popupArrowClassName } from "./popup-arrow";

function Positioner({
  className,
  sideOffset = 8,
  arrowPadding = 12,
  ...props
}: Styled<PopoverPrimitive.Positioner.Props>) {
  return <PopoverPrimitive.Positioner className={cn("z-50", className)} {...{ sideOffset, arrowPadding }} {...props} />;
}

function Arrow({ className, ...props }: Styled<PopoverPrimitive.Arrow.Props>) {
  return (
    <PopoverPrimitive.Arrow className={cn(popupArrowClassName, "text-popover", className)} {...props}>
      <PopupArrowGlyph outlined />
    </PopoverPrimitive.Arrow>
  );
}

function Popup({ className, children, ...props }: Styled<PopoverPrimitive.Popup.Props>) {
  return (
    <PopoverPrimitive.Popup
      data-slot="popover-popup"
      finalFocus={useReturnFocus()}
      className={cn(
        "origin-(--transform-origin) rounded-xl bg-popover px-4 py-3 text-sm text-popover-foreground shadow-md outline-1 outline-border",
        "transition-[scale,opacity] duration-100 data-ending-style:scale-90 data-ending-style:opacity-0 data-starting-style:scale-90 data-starting-style:opacity-0",
        className,
      )}
      {...props}
    >
      <Arrow />
      {children}
    </PopoverPrimitive.Popup>
  );
}

/** For all panels that a press opens, however they look. */
export function PopoverRoot<Payload>({ onOpenChange, ...props }: PopoverPrimitive.Root.Props<Payload>) {
  return <PopoverPrimitive.Root {...props} onOpenChange={keepFromDoubleClick(onOpenChange)} />;
}

/** A panel with an arrow, for small forms and pickers. */
export const Popover = {
  Root: PopoverRoot,
  Trigger: PopoverPrimitive.Trigger,
  Portal: PopoverPrimitive.Portal,
  Backdrop: PopoverPrimitive.Backdrop,
  Positioner,
  Popup,
  Arrow,
  Title: dressPart("Popover.Title", PopoverPrimitive.Title, "popover-title", "text-sm font-medium"),
  Description: dressPart(
    "Popover.Description",
    PopoverPrimitive.Description,
    "popover-description",
    "text-sm text-muted-foreground",
  ),
  Close: PopoverPrimitive.Close,
  Viewport: PopoverPrimitive.Viewport,
  createHandle: PopoverPrimitive.createHandle,
};

export { PopoverPrimitive };
