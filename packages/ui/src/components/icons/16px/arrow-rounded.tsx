/*
 * A rounded corner line runs beside an arrow that bends right.
 */
import { createIcon, line } from "../create-icon";

export const ArrowRounded16 = createIcon(
  "ArrowRounded16",
  { sized: true },
  line("M4 4v13a3 3 0 0 0 3 3h13M9.5 15.5V13a5 5 0 0 1 5-5H20M16.5 4L20.5 8l-4 4"),
);
