/*
 * Four separate rounded corner brackets surround a closed 6 by 6 square, leaving gaps midway along
 * each side of the frame.
 */
import { createIcon, line } from "../create-icon";

export const FocusSquare16 = createIcon(
  "FocusSquare16",
  {},
  line(
    "M8.5 4H7a3 3 0 0 0-3 3v1.5M15.5 4H17a3 3 0 0 1 3 3v1.5M20 15.5V17a3 3 0 0 1-3 3h-1.5M8.5 20H7a3 3 0 0 1-3-3v-1.5M10.5 9h3a1.5 1.5 0 0 1 1.5 1.5v3a1.5 1.5 0 0 1-1.5 1.5h-3a1.5 1.5 0 0 1-1.5-1.5v-3a1.5 1.5 0 0 1 1.5-1.5Z",
  ),
);
