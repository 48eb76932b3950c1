import type { Property } from "./property-caches";

/** With the flat, which loan files name by itself. */
export const streetLine = ({ streetAddress, unitNumber }: Property): string =>
  [streetAddress, unitNumber].filter(Boolean).join(", ") || "No Address";
