/*
 * Draws two clockwise arcs of radius 8 around (12, 12), each ending at an arrowhead.
 */
import { createIcon, line } from "../create-icon";

export const ArrowRotateLeftRight16 = createIcon(
  "ArrowRotateLeftRight16",
  { title: "Arrow rotate left right icon", sized: true },
  line("M4.27 9.93A8 8 0 0 1 19.25 8.62M19.73 14.07A8 8 0 0 1 4.75 15.38M20 4v5h-5M4 20v-5h5"),
);
