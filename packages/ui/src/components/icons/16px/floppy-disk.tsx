/*
 * The body has one cut corner, with the shutter above and the label below.
 */
import { createIcon, line } from "../create-icon";

export const FloppyDisk16 = createIcon(
  "FloppyDisk16",
  {},
  line("M4 7a3 3 0 0 1 3-3h8l5 5v8a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3ZM8.5 4v4H13M8 20v-5a1 1 0 0 1 1-1h6a1 1 0 0 1 1 1v5"),
);
