import { preloadable } from "@/lib/data/preloadable";

/** Stands where a slot's layout shows everything already, or where a screen has nothing beside it. */
export const EmptySlot = preloadable(function EmptySlot() {
  return null;
});
