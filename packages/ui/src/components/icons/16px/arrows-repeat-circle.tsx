/*
 * Fills two opposite arc bands, 2 units thick between radii 9 and 7, then strokes an open
 * arrowhead over an end of each.
 */
import { createIcon, line, solid } from "../create-icon";

export const ArrowsRepeatCircle16 = createIcon(
  "ArrowsRepeatCircle16",
  { sized: true },
  solid(
    "M4.63 17.16A9 9 0 0 1 12.98 3.07A1 1 0 0 1 12.61 5.03A7 7 0 0 0 6.36 16.19A1 1 0 0 1 4.63 17.16ZM19.37 6.84A9 9 0 0 1 11.02 20.93A1 1 0 0 1 11.39 18.97A7 7 0 0 0 17.73 7.98A1 1 0 1 1 19.37 6.84Z",
  ),
  line("M11 1.5L13.8 4 11 6.7M13 22.5L10.2 20l2.8-2.7"),
);
