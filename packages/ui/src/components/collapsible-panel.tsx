// The bare parts, for callers that bring their own look. Screens take `collapsible`.
import { Collapsible as CollapsiblePrimitive } from "@base-ui/react/collapsible";
import { dressPart } from "../lib/parts/create-part";

export const Collapsible = dressPart("Collapsible", CollapsiblePrimitive.Root, "collapsible");

export const CollapsibleTrigger = dressPart("CollapsibleTrigger", CollapsiblePrimitive.Trigger, "collapsible-trigger");

/** Slides open and shut by its height. */
export const CollapsiblePanel = dressPart(
  "CollapsiblePanel",
  CollapsiblePrimitive.Panel,
  "collapsible-panel",
  "h-(--collapsible-panel-height) overflow-hidden transition-[height] duration-200 data-ending-style:h-0 data-starting-style:h-0",
);
