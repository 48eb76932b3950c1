/*
 * Radius 8.91 gives a circumference near 56, so the 7-unit dash pattern repeats eight times
 * without a visible seam.
 */
import { createIcon, line } from "../create-icon";

export const CircleDashed16 = createIcon(
  "CircleDashed16",
  { sized: true },
  line("M12 3.09a8.91 8.91 0 1 1 0 17.82 8.91 8.91 0 0 1 0-17.82Z", { strokeDasharray: "3 4" }),
);
