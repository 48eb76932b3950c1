/*
 * A tick sits inside a radius 9 circle, both in one path.
 */
import { createIcon, line } from "../create-icon";

export const CircleCheck = createIcon(
  "CircleCheck",
  { sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM8 12.5l2.8 2.8L16 9.3"),
);
