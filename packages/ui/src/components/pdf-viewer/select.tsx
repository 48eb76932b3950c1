/*
 * Styled parts of a dropdown select, built on the Base UI primitives. The root is exported
 * unchanged, so the chosen value and the open state stay in the primitive, and the parts here add
 * looks and data-slot names. The content part assembles portal, positioner, popup, scroll arrows
 * and list, so a caller passes just the items as children.
 */
import { Select as SelectPrimitive } from "@base-ui/react/select";
import { CheckIcon, ChevronDownIcon, ChevronUpIcon } from "lucide-react";
import { cn } from "../../lib/parts/cn";
import { dressPart, type Styled } from "../../lib/parts/create-part";
import { popupClassName } from "./menu";

export const Select = SelectPrimitive.Root;

/**
 * Takes the free width of the trigger, which pushes the chevron to the far end.
 */
export const SelectValue = dressPart("SelectValue", SelectPrimitive.Value, "select-value", "flex-1 text-start");

/**
 * The size is written to data-size, and the class list reads the height from it: h-9 for
 * "default", h-8 for "sm". The remaining props are spread last, so a caller can replace the data
 * attributes too.
 */
export function SelectTrigger({
  className,
  size = "default",
  children,
  ...props
}: Styled<SelectPrimitive.Trigger.Props> & { size?: "default" | "sm" }) {
  return (
    <SelectPrimitive.Trigger
      data-slot="select-trigger"
      data-size={size}
      className={cn(
        "flex w-fit cursor-default items-center justify-between gap-1.5 rounded-lg border border-field bg-background px-2.5 text-sm whitespace-nowrap outline-none select-none hover:border-field-strong focus-visible:border-ring focus-visible:ring-1 focus-visible:ring-ring data-disabled:pointer-events-none data-disabled:opacity-64 data-[size=default]:h-9 data-[size=sm]:h-8 dark:bg-input/32 [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-muted-foreground",
        className,
      )}
      {...props}
    >
      {children}
      <SelectPrimitive.Icon render={<ChevronDownIcon aria-hidden />} />
    </SelectPrimitive.Trigger>
  );
}

/**
 * Sticky and with a background of its own, so that items scroll by underneath an arrow. Each
 * button adds just the edge that it sticks to.
 */
const ARROW = "sticky z-10 flex w-full cursor-default justify-center bg-popover py-1 [&_svg]:size-4";

export function SelectScrollUpButton({ className, ...props }: Styled<SelectPrimitive.ScrollUpArrow.Props>) {
  return (
    <SelectPrimitive.ScrollUpArrow
      data-slot="select-scroll-up-button"
      className={cn(ARROW, "top-0", className)}
      {...props}
    >
      <ChevronUpIcon aria-hidden />
    </SelectPrimitive.ScrollUpArrow>
  );
}

export function SelectScrollDownButton({ className, ...props }: Styled<SelectPrimitive.ScrollDownArrow.Props>) {
  return (
    <SelectPrimitive.ScrollDownArrow
      data-slot="select-scroll-down-button"
      className={cn(ARROW, "bottom-0", className)}
      {...props}
    >
      <ChevronDownIcon aria-hidden />
    </SelectPrimitive.ScrollDownArrow>
  );
}

/**
 * The five placement props are picked out because they belong to the positioner; whatever is left
 * goes to the popup. With alignItemWithTrigger the popup may lie over the trigger, so that the
 * chosen item lines up with the shown value, rather than beside it at sideOffset.
 */
export function SelectContent({
  align = "center",
  alignItemWithTrigger = true,
  alignOffset = 0,
  side = "bottom",
  sideOffset = 4,
  className,
  children,
  ...props
}: Styled<SelectPrimitive.Popup.Props> &
  Pick<SelectPrimitive.Positioner.Props, "align" | "alignItemWithTrigger" | "alignOffset" | "side" | "sideOffset">) {
  // The portal takes the popup out of the surrounding layout, where a parent that hides its
  // overflow would cut it off. Its width follows the trigger but doesn't fall below min-w-36.
  return (
    <SelectPrimitive.Portal>
      <SelectPrimitive.Positioner
        className="isolate z-50 outline-none"
        {...{ align, alignItemWithTrigger, alignOffset, side, sideOffset }}
      >
        <SelectPrimitive.Popup
          data-slot="select-content"
          className={cn(popupClassName, "w-(--anchor-width) min-w-36", className)}
          {...props}
        >
          <SelectScrollUpButton />
          <SelectPrimitive.List>{children}</SelectPrimitive.List>
          <SelectScrollDownButton />
        </SelectPrimitive.Popup>
      </SelectPrimitive.Positioner>
    </SelectPrimitive.Portal>
  );
}

/**
 * The check mark is placed absolutely in the room that pe-8 keeps free, so the text doesn't shift
 * when an item is chosen. ItemText wraps just the children, which keeps the mark out of the item's
 * text.
 */
export function SelectItem({ className, children, ...props }: Styled<SelectPrimitive.Item.Props>) {
  return (
    <SelectPrimitive.Item
      data-slot="select-item"
      className={cn(
        "relative flex w-full cursor-default items-center gap-2 rounded-md py-1 ps-2 pe-8 text-sm outline-none select-none data-disabled:pointer-events-none data-disabled:opacity-50 data-highlighted:bg-accent",
        className,
      )}
      {...props}
    >
      <SelectPrimitive.ItemText>{children}</SelectPrimitive.ItemText>
      <SelectPrimitive.ItemIndicator className="absolute end-2 flex">
        <CheckIcon aria-hidden className="size-4" />
      </SelectPrimitive.ItemIndicator>
    </SelectPrimitive.Item>
  );
}
