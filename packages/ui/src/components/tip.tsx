// Names of controls, shared by neighbours. Navigation entries have `tooltip`, explanations `info-tooltip`.
import { Tooltip as TooltipPrimitive } from "@base-ui/react/tooltip";
import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";
import { ignoreReturningFocus } from "../lib/focus/tooltip-on-focus";
import "./tip.css";

/** Near-black in both themes, with a light line along the top. */
export const darkWhiteClassName =
  "relative isolate inline-block rounded-lg border border-transparent bg-neutral-950/90 bg-clip-padding text-white dark:text-foreground before:absolute before:inset-0 before:-z-10 before:rounded-[calc(var(--radius-lg)-1px)] before:bg-neutral-900 before:shadow-sm dark:before:ring-1 dark:before:ring-white/10 after:pointer-events-none after:absolute after:inset-0 after:-z-10 after:rounded-[calc(var(--radius-lg)-1px)] after:inset-shadow-[0_1px_rgb(255_255_255/15%)]";

export const TipProvider = TooltipPrimitive.Provider;

/** With a handle, the children may be a function of the current trigger's payload. */
export function Tip<Payload>({ onOpenChange, ...props }: TooltipPrimitive.Root.Props<Payload>) {
  return <TooltipPrimitive.Root onOpenChange={ignoreReturningFocus(onOpenChange)} {...props} />;
}

/** One handle for each group of triggers that share a popup. */
export const TipCreateHandle = TooltipPrimitive.createHandle;

export function TipTrigger<Payload>({ className, ...props }: Styled<TooltipPrimitive.Trigger.Props<Payload>>) {
  return (
    <TooltipPrimitive.Trigger data-slot="tooltip-trigger" className={cn("cursor-default", className)} {...props} />
  );
}

export type TipPopupProps = Styled<TooltipPrimitive.Popup.Props> &
  Pick<TooltipPrimitive.Positioner.Props, "align" | "anchor" | "side" | "sideOffset"> & {
    portalProps?: ComponentProps<typeof TooltipPrimitive.Portal>;
  };

export function TipPopup({
  side = "top",
  align = "center",
  sideOffset = 4,
  anchor,
  portalProps,
  className,
  children,
  ...props
}: TipPopupProps) {
  return (
    <TooltipPrimitive.Portal {...portalProps}>
      <TooltipPrimitive.Positioner
        data-slot="tooltip-positioner"
        className="tip-positioner z-50"
        {...{ align, anchor, side, sideOffset }}
      >
        <TooltipPrimitive.Popup
          data-slot="tooltip-popup"
          className={cn(
            darkWhiteClassName,
            "tip-popup text-xs/4.5 font-medium **:data-[slot=kbd]:bg-white/15 **:data-[slot=kbd]:text-white",
            className,
          )}
          {...props}
        >
          <TooltipPrimitive.Arrow className="tip-arrow [--tip-arrow-edge:var(--color-neutral-950)] dark:[--tip-arrow-edge:rgb(255_255_255/10%)]" />
          <TooltipPrimitive.Viewport className="tip-viewport [&_a]:text-white [&_a]:underline [&_a]:decoration-white/60 [&_a:hover]:decoration-white/90">
            {children}
          </TooltipPrimitive.Viewport>
        </TooltipPrimitive.Popup>
      </TooltipPrimitive.Positioner>
    </TooltipPrimitive.Portal>
  );
}
