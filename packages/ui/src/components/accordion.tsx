import { Accordion as AccordionPrimitive } from "@base-ui/react/accordion";
import { ChevronDownIcon } from "lucide-react";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";

export const Accordion = dressPart("Accordion", AccordionPrimitive.Root, "accordion");

export const AccordionItem = dressPart(
  "AccordionItem",
  AccordionPrimitive.Item,
  "accordion-item",
  "border-b last:border-b-0",
);

export function AccordionTrigger({ className, children, ...props }: Styled<AccordionPrimitive.Trigger.Props>) {
  return (
    <AccordionPrimitive.Header className="flex">
      <AccordionPrimitive.Trigger
        data-slot="accordion-trigger"
        className={cn(
          "group/trigger flex flex-1 cursor-pointer items-start justify-between gap-4 rounded-md py-4 text-left text-sm font-medium transition-all outline-none focus-visible:ring-3 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-64 data-disabled:pointer-events-none data-disabled:opacity-64",
          className,
        )}
        {...props}
      >
        {children}
        <ChevronDownIcon
          data-slot="accordion-indicator"
          className="pointer-events-none size-4 shrink-0 translate-y-0.5 opacity-80 transition-[rotate] duration-200 ease-in-out group-data-panel-open/trigger:rotate-180"
        />
      </AccordionPrimitive.Trigger>
    </AccordionPrimitive.Header>
  );
}

/** `className` reaches the inner block, so that an inset is clipped with the text. */
export function AccordionPanel({ className, children, ...props }: Styled<AccordionPrimitive.Panel.Props>) {
  return (
    <AccordionPrimitive.Panel
      data-slot="accordion-panel"
      className="h-(--accordion-panel-height) overflow-hidden text-sm text-muted-foreground transition-[height] duration-200 ease-in-out data-ending-style:h-0 data-starting-style:h-0"
      {...props}
    >
      <div className={cn("pt-0 pb-4", className)}>{children}</div>
    </AccordionPrimitive.Panel>
  );
}
