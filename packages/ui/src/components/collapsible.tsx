// A section with an arrow for its trigger. `collapsible-panel` has the bare parts.
import { Collapsible as CollapsiblePrimitive } from "@base-ui/react/collapsible";
import { mergeProps } from "@base-ui/react/merge-props";
import type { MouseEvent } from "react";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";
import { prefersStillness } from "../lib/browser/prefers-stillness";
import { ChevronDownSmall } from "./icons/16px/chevron-down-small";

export const Collapsible = dressPart(
  "Collapsible",
  CollapsiblePrimitive.Root,
  "collapsible",
  "flex min-w-0 flex-col overflow-x-visible",
);

/** Turns with its trigger: right while closed, down while open. */
export function CollapsibleArrow({ className }: { className?: string }) {
  return (
    <span data-slot="arrow" className={cn("inline-flex size-4 shrink-0 transition-transform duration-150", className)}>
      <ChevronDownSmall className="size-4" />
    </span>
  );
}

const OPENING = 300;
/** How much of an opened section is scrolled into view, in pixels: enough to see what it is. */
const FIRST_LINES = 160;

/** At the lower edge of a list the section would open out of sight, and the press would seem to do nothing. */
function showOpened({ currentTarget: trigger }: MouseEvent<HTMLElement>): void {
  setTimeout(() => {
    const content = document.getElementById(trigger.getAttribute("aria-controls") ?? "");
    if (!content || trigger.getAttribute("aria-expanded") !== "true") return;
    trigger.style.scrollMarginBottom = `${Math.min(content.offsetHeight, FIRST_LINES)}px`;
    trigger.scrollIntoView({ block: "nearest", behavior: prefersStillness() ? "instant" : "smooth" });
    trigger.style.scrollMarginBottom = "";
  }, OPENING);
}

export function CollapsibleTrigger({ className, disabled, ...props }: Styled<CollapsiblePrimitive.Trigger.Props>) {
  return (
    <CollapsiblePrimitive.Trigger
      data-slot="collapsible-trigger"
      disabled={disabled}
      data-disabled={disabled ? "true" : undefined}
      className={cn(
        "min-w-0 cursor-default select-none data-disabled:pointer-events-none data-disabled:opacity-50 not-data-panel-open:*:data-[slot=arrow]:-rotate-90",
        className,
      )}
      {...mergeProps<typeof CollapsiblePrimitive.Trigger>({ onClick: showOpened }, props)}
    />
  );
}

/** Slides its content down into view. */
export function CollapsibleContent({ className, children, ...props }: Styled<CollapsiblePrimitive.Panel.Props>) {
  return (
    <CollapsiblePrimitive.Panel
      data-slot="collapsible-content"
      className={cn(
        "group/content flex h-(--collapsible-panel-height) flex-col justify-end overflow-x-visible overflow-y-clip text-sm transition-[height,opacity] duration-300 ease-smooth data-ending-style:h-0 data-ending-style:opacity-0 data-starting-style:h-0 data-starting-style:opacity-0",
        className,
      )}
      {...props}
    >
      <div className="p-px transition-[scale,opacity,filter] delay-60 duration-300 ease-smooth group-data-ending-style/content:scale-[0.97] group-data-ending-style/content:opacity-0 group-data-starting-style/content:scale-[0.97] group-data-starting-style/content:opacity-0 group-data-starting-style/content:blur-xs">
        {children}
      </div>
    </CollapsiblePrimitive.Panel>
  );
}
