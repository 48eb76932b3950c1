/*
 * A vertical bar runs through the S curve and beyond both ends.
 */
import { createIcon, line } from "../create-icon";

export const Dollar16 = createIcon(
  "Dollar16",
  {},
  line("M12 2.5v19M17 8a3.5 3.5 0 0 0-3.5-2.5h-3a3.25 3.25 0 0 0 0 6.5h3a3.25 3.25 0 0 1 0 6.5h-3A3.5 3.5 0 0 1 7 16"),
);
