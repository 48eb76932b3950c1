/*
 * The slash runs past the radius 9 circle on both sides.
 */
import { createIcon, line } from "../create-icon";

export const CirclePlaceholderOff16 = createIcon(
  "CirclePlaceholderOff16",
  { sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM3.5 20.5L20.5 3.5"),
);
