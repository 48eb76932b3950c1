/*
 * Two open hooks, half-turn copies of each other, flank a diagonal bar.
 */
import { createIcon, line } from "../create-icon";

export const ChainLink16 = createIcon(
  "ChainLink16",
  {},
  line("M10 14l4-4M8.5 10.5L6 13a3.9 3.9 0 0 0 5.5 5.5l2.5-2.5M15.5 13.5L18 11a3.9 3.9 0 0 0-5.5-5.5L10 8"),
);
