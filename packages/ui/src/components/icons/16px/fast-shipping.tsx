/*
 * The truck's lower edge breaks around two radius 2 wheels, and loose strokes at the left suggest
 * speed.
 */
import { createIcon, line } from "../create-icon";

export const FastShipping16 = createIcon(
  "FastShipping16",
  {},
  line(
    "M6 5h7A1.5 1.5 0 0 1 14.5 6.5V17.5M14.5 10h3a1.5 1.5 0 0 1 1.25 .67L21.5 14.5V17.5H20.5M15 17.5H11.5M9 16a2 2 0 1 1 0 4 2 2 0 0 1 0-4ZM18 16a2 2 0 1 1 0 4 2 2 0 0 1 0-4ZM2.5 9.5h6M2.5 14h2.5",
  ),
);
