import { createPart } from "../lib/parts/create-part";

/** Names and values of one thing, without lines between them. */
export const PropertyList = createPart(
  "PropertyList",
  "dl",
  "property-list",
  "grid grid-cols-[fit-content(50%)_minmax(0,1fr)] items-baseline gap-x-6 gap-y-2 text-sm",
);

export const PropertyListTerm = createPart("PropertyListTerm", "dt", "property-list-term", "text-muted-foreground");

export const PropertyListDetails = createPart(
  "PropertyListDetails",
  "dd",
  "property-list-details",
  "min-w-0 text-end text-foreground tabular-nums",
);
