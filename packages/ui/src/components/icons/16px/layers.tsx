/*
 * Only the top sheet is a closed diamond; the lower two show just their front edges, 4.25 units
 * apart.
 */
import { createIcon, line } from "../create-icon";

export const Layers16 = createIcon(
  "Layers16",
  {},
  line(
    "M10.95 4.09Q12 3.5 13.05 4.09L19.45 7.66Q20.5 8.25 19.45 8.84L13.05 12.41Q12 13 10.95 12.41L4.55 8.84Q3.5 8.25 4.55 7.66ZM4 12.5l8 4.5 8-4.5M4 16.75l8 4.5 8-4.5",
    { strokeLinecap: "square" },
  ),
);
