/*
 * Strokes a rounded pointer outline, setting its own stroke width rather than filling it.
 */
import { createIcon, line } from "../create-icon";

export const Cursor16 = createIcon(
  "Cursor16",
  {},
  line(
    "M4.64 5.68Q4 4 5.68 4.64L19.32 9.86Q21 10.5 19.3 11.09L13.77 13Q13.2 13.2 13 13.77L11.09 19.3Q10.5 21 9.86 19.32Z",
    { strokeWidth: 2.05556 },
  ),
);
