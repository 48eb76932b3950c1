/*
 * Each bullet is a stroked circle of radius 1, centred on its line at y 6, 12 or 18.
 */
import { createIcon, line } from "../create-icon";

export const BulletList16 = createIcon(
  "BulletList16",
  { sized: true },
  line(
    "M5 5a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM5 11a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM5 17a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM11 6H20M11 12H20M11 18H20",
  ),
);
