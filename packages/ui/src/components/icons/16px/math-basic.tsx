/*
 * Four operators fill the quadrants. The division dots are 0.01-long segments widened to 2.2 by
 * their own stroke.
 */
import { createIcon, line } from "../create-icon";

export const MathBasic16 = createIcon(
  "MathBasic16",
  {},
  line("M7 4v6M4 7h6"),
  line("M14 7h6"),
  line("M5 15l4.5 4.5M9.5 15L5 19.5"),
  line("M14 17.25h6"),
  line("M17 14h.01", { strokeWidth: 2.2 }),
  line("M17 20.5h.01", { strokeWidth: 2.2 }),
);
