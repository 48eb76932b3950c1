/*
 * The cap is a flat diamond with softened corners; the head part and tassel are open strokes
 * below.
 */
import { createIcon, line } from "../create-icon";

export const GraduateCap16 = createIcon(
  "GraduateCap16",
  {},
  line(
    "M11.12 4.48Q12 4 12.88 4.48L21.12 9.02Q22 9.5 21.12 9.98L12.88 14.52Q12 15 11.12 14.52L2.88 9.98Q2 9.5 2.88 9.02ZM6 12.5v4C7.5 18.5 9.6 19.5 12 19.5s4.5-1 6-3v-4M21.5 10v5",
  ),
);
