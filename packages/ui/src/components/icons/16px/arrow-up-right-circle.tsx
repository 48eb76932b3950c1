/*
 * Inside a radius 9 circle, the shaft stops short of the arrowhead's corner.
 */
import { createIcon, line } from "../create-icon";

export const ArrowUpRightCircle16 = createIcon(
  "ArrowUpRightCircle16",
  { sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM8.5 15.5L15 9M9 8.5h6.5V15"),
);
