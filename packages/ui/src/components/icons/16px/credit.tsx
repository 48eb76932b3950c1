/*
 * The page outline stops short at the lower right, leaving room for a magnifier.
 */
import { createIcon, line } from "../create-icon";

export const Credit16 = createIcon(
  "Credit16",
  {},
  line(
    "M7 4H15A3 3 0 0 1 18 7V10.5M10 20H7A3 3 0 0 1 4 17V7A3 3 0 0 1 7 4M8 8.5h6M8 12.5h1.5M15.5 12.25a3.25 3.25 0 1 1 0 6.5 3.25 3.25 0 0 1 0-6.5ZM18 18l2.75 2.75",
  ),
);
