/*
 * Combines a stroked pointer with a filled four-point sparkle centred on (17, 17), clear of the
 * pointer's tail.
 */
import { createIcon, line, solid } from "../create-icon";

export const CursorAi16 = createIcon(
  "CursorAi16",
  {},
  line(
    "M4.09 4.99Q3.5 3.5 4.99 4.09L16.01 8.41Q17.5 9 15.99 9.53L11.67 11.04Q11.2 11.2 11.04 11.67L9.53 15.99Q9 17.5 8.41 16.01Z",
  ),
  solid("M17 12Q18 16 22 17Q18 18 17 22Q16 18 12 17Q16 16 17 12Z"),
);
