/*
 * The page outline breaks off at the lower right, where the tick takes its place.
 */
import { createIcon, line } from "../create-icon";

export const PageCheck16 = createIcon(
  "PageCheck16",
  { sized: true },
  line(
    "M13.5 4H8.5A3 3 0 0 0 5.5 7V17A3 3 0 0 0 8.5 20H11.5M18.5 13.5V9L13.5 4M13.5 4V7.5A1.5 1.5 0 0 0 15 9H18.5M13.5 17.5l2.5 2.5 5-5.5",
  ),
);
