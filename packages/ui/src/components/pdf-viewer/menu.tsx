// The viewer's own menus and selects: denser than those of screens.
import { Menu as MenuPrimitive } from "@base-ui/react/menu";
import { cn } from "../../lib/parts/cn";
import { dressPart, type Styled } from "../../lib/parts/create-part";

export function DropdownMenu(props: MenuPrimitive.Root.Props) {
  const marked = { "data-slot": "dropdown-menu", ...props };
  return <MenuPrimitive.Root {...marked} />;
}

export const DropdownMenuTrigger = dressPart("DropdownMenuTrigger", MenuPrimitive.Trigger, "dropdown-menu-trigger");

/** Look of the popups of both. */
export const popupClassName =
  "max-h-(--available-height) min-w-32 origin-(--transform-origin) overflow-x-hidden overflow-y-auto rounded-lg bg-popover p-1 text-popover-foreground shadow-md ring-1 ring-foreground/10 outline-none transition-[opacity,scale] duration-100 data-ending-style:scale-95 data-ending-style:opacity-0 data-starting-style:scale-95 data-starting-style:opacity-0";

export function DropdownMenuContent({
  align = "start",
  alignOffset = 0,
  side = "bottom",
  sideOffset = 4,
  className,
  ...props
}: Styled<MenuPrimitive.Popup.Props> &
  Pick<MenuPrimitive.Positioner.Props, "align" | "alignOffset" | "side" | "sideOffset">) {
  return (
    <MenuPrimitive.Portal>
      <MenuPrimitive.Positioner className="isolate z-50 outline-none" {...{ align, alignOffset, side, sideOffset }}>
        <MenuPrimitive.Popup
          data-slot="dropdown-menu-content"
          className={cn(popupClassName, "w-(--anchor-width)", className)}
          {...props}
        />
      </MenuPrimitive.Positioner>
    </MenuPrimitive.Portal>
  );
}

export function DropdownMenuItem({
  className,
  inset,
  variant = "default",
  ...props
}: Styled<MenuPrimitive.Item.Props> & { inset?: boolean; variant?: "default" | "destructive" }) {
  return (
    <MenuPrimitive.Item
      data-slot="dropdown-menu-item"
      data-inset={inset}
      data-variant={variant}
      className={cn(
        "relative flex cursor-default items-center gap-2 rounded-md px-2 py-1 text-sm outline-none select-none data-disabled:pointer-events-none data-disabled:opacity-50 data-highlighted:bg-accent data-inset:ps-7 data-[variant=destructive]:text-destructive-foreground [&_svg]:size-4 [&_svg]:shrink-0 [&_svg:not([class*='text-'])]:text-muted-foreground",
        className,
      )}
      {...props}
    />
  );
}
