/*
 * The palette is a stroked outline with square caps, while its three paint wells are filled dots
 * of radius 1.3.
 */
import { createIcon, line, dot } from "../create-icon";

export const ColorPalette16 = createIcon(
  "ColorPalette16",
  {},
  line("M12 3a9 9 0 0 0 0 18c1.7 0 2.3-1.2 1.9-2.5-.7-2 .3-4 2.6-4H18a3 3 0 0 0 3-3C21 6.7 17 3 12 3Z", {
    strokeLinecap: "square",
  }),
  dot(7.75, 12.25, 1.3),
  dot(10, 7.9, 1.3),
  dot(15, 7.9, 1.3),
);
