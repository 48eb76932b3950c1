/*
 * Places sixteen dots 22.5 degrees apart on a radius 9 circle. Each segment is only 0.01 long, so
 * what shows is essentially its line cap.
 */
import { createIcon, line } from "../create-icon";

export const CircleDotted16 = createIcon(
  "CircleDotted16",
  { sized: true },
  line("M21 12h.01"),
  line("M20.31 15.44h.01"),
  line("M18.36 18.36h.01"),
  line("M15.44 20.31h.01"),
  line("M12 21h.01"),
  line("M8.56 20.31h.01"),
  line("M5.64 18.36h.01"),
  line("M3.69 15.44h.01"),
  line("M3 12h.01"),
  line("M3.69 8.56h.01"),
  line("M5.64 5.64h.01"),
  line("M8.56 3.69h.01"),
  line("M12 3h.01"),
  line("M15.44 3.69h.01"),
  line("M18.36 5.64h.01"),
  line("M20.31 8.56h.01"),
);
