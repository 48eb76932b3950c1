// A panel of fixed width without an arrow. Screens take `popover`.
import { Popover as PopoverPrimitive } from "@base-ui/react/popover";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";
import { PopoverRoot } from "./popover";

export function Popover(props: PopoverPrimitive.Root.Props) {
  const marked = { "data-slot": "popover", ...props };
  return <PopoverRoot {...marked} />;
}

export const PopoverTrigger = dressPart("PopoverTrigger", PopoverPrimitive.Trigger, "popover-trigger");

export type PopoverContentProps = Styled<PopoverPrimitive.Popup.Props> &
  Pick<PopoverPrimitive.Positioner.Props, "align" | "alignOffset" | "side" | "sideOffset">;

/** A panel of fixed width below its trigger. */
export function PopoverContent({
  className,
  align = "center",
  alignOffset = 0,
  side = "bottom",
  sideOffset = 4,
  ...props
}: PopoverContentProps) {
  return (
    <PopoverPrimitive.Portal>
      <PopoverPrimitive.Positioner className="isolate z-50" {...{ align, alignOffset, side, sideOffset }}>
        <PopoverPrimitive.Popup
          data-slot="popover-content"
          className={cn(
            "flex w-72 origin-(--transform-origin) flex-col gap-4 rounded-md bg-popover p-4 text-sm text-popover-foreground shadow-md ring-1 ring-foreground/10 outline-none",
            "transition-[opacity,scale,translate] duration-100 data-ending-style:scale-95 data-ending-style:opacity-0 data-starting-style:scale-95 data-starting-style:opacity-0",
            "data-[side=bottom]:data-starting-style:-translate-y-2 data-[side=left]:data-starting-style:translate-x-2 data-[side=right]:data-starting-style:-translate-x-2 data-[side=top]:data-starting-style:translate-y-2",
            className,
          )}
          {...props}
        />
      </PopoverPrimitive.Positioner>
    </PopoverPrimitive.Portal>
  );
}
