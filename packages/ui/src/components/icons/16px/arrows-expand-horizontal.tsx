/*
 * One horizontal shaft carries a chevron at each end, spanning x 4 to 20.
 */
import { createIcon, line } from "../create-icon";

export const ArrowsExpandHorizontal16 = createIcon(
  "ArrowsExpandHorizontal16",
  { title: "Arrows expand horizontal", sized: true },
  line("M4 12h16M8 8l-4 4 4 4M16 8l4 4-4 4"),
);
