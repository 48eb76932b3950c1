/*
 * The closed dart has rounded tips, and a separate crease runs from its inner corner toward the
 * nose.
 */
import { createIcon, line } from "../create-icon";

export const PaperPlaneTopRight16 = createIcon(
  "PaperPlaneTopRight16",
  { sized: true },
  line(
    "M19.59 3.51Q21 3 20.49 4.41L15.01 19.59Q14.5 21 13.79 19.68L10.69 13.85Q10.5 13.5 10.15 13.31L4.32 10.21Q3 9.5 4.41 8.99ZM10.5 13.5L15 9",
  ),
);
