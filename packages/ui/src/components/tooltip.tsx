// Names and keys of navigation entries. Controls have `tip`, explanations `info-tooltip`.
import { Tooltip as TooltipPrimitive } from "@base-ui/react/tooltip";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";
import { ignoreReturningFocus } from "../lib/focus/tooltip-on-focus";

export const TooltipProvider = TooltipPrimitive.Provider;

/** Has no element of its own. */
export function Tooltip({ onOpenChange, ...props }: TooltipPrimitive.Root.Props) {
  const marked = { "data-slot": "tooltip", onOpenChange: ignoreReturningFocus(onOpenChange), ...props };
  return <TooltipPrimitive.Root {...marked} />;
}

export const TooltipTrigger = dressPart("TooltipTrigger", TooltipPrimitive.Trigger, "tooltip-trigger");

export type TooltipContentProps = Styled<TooltipPrimitive.Popup.Props> &
  Pick<TooltipPrimitive.Positioner.Props, "align" | "alignOffset" | "side" | "sideOffset">;

/** A small bubble for names and keys of navigation entries. */
export function TooltipContent({
  className,
  align = "center",
  alignOffset = 0,
  side = "top",
  sideOffset = 4,
  children,
  ...props
}: TooltipContentProps) {
  return (
    <TooltipPrimitive.Portal>
      <TooltipPrimitive.Positioner className="isolate z-50" {...{ align, alignOffset, side, sideOffset }}>
        <TooltipPrimitive.Popup
          data-slot="tooltip-content"
          className={cn(
            "inline-flex w-fit max-w-xs origin-(--transform-origin) items-center gap-1.5 rounded-md bg-foreground px-2.5 py-1 text-xs text-background",
            "transition-[opacity,scale,translate] duration-150 data-ending-style:scale-95 data-ending-style:opacity-0 data-instant:transition-none data-starting-style:scale-95 data-starting-style:opacity-0",
            "data-[side=bottom]:data-starting-style:-translate-y-2 data-[side=left]:data-starting-style:translate-x-2 data-[side=right]:data-starting-style:-translate-x-2 data-[side=top]:data-starting-style:translate-y-2",
            "**:data-[slot=kbd]:bg-background/15 **:data-[slot=kbd]:text-background",
            className,
          )}
          {...props}
        >
          {children}
          <TooltipPrimitive.Arrow className="size-2.5 rotate-45 rounded-[2px] bg-foreground data-[side=bottom]:-top-1 data-[side=left]:-right-1 data-[side=right]:-left-1 data-[side=top]:-bottom-1" />
        </TooltipPrimitive.Popup>
      </TooltipPrimitive.Positioner>
    </TooltipPrimitive.Portal>
  );
}
