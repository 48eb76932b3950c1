/*
 * The two sides mirror each other about x 12 and leave a narrow neck between them.
 */
import { createIcon, line } from "../create-icon";

export const HourGlass16 = createIcon(
  "HourGlass16",
  {},
  line(
    "M5 3.5h14M5 20.5h14M7 3.5V7.5A3 3 0 0 0 8.3 10L11.2 12L8.3 14A3 3 0 0 0 7 16.5V20.5M17 3.5V7.5A3 3 0 0 1 15.7 10L12.8 12L15.7 14A3 3 0 0 1 17 16.5V20.5",
  ),
);
