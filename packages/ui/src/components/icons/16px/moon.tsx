/*
 * A radius 7 arc bites into the radius 8.75 one, leaving a crescent.
 */
import { createIcon, line } from "../create-icon";

export const Moon16 = createIcon(
  "Moon16",
  { sized: true },
  line("M20.5 13.7A8.75 8.75 0 1 1 10.3 3.5a7 7 0 0 0 10.2 10.2Z"),
);
