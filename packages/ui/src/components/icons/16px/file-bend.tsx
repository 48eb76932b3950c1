/*
 * After Z the pen is back at (13.5, 4), where V7.5 starts the fold.
 */
import { createIcon, line } from "../create-icon";

export const FileBend16 = createIcon(
  "FileBend16",
  {},
  line("M13.5 4H8.5a3 3 0 0 0-3 3V17a3 3 0 0 0 3 3H15.5a3 3 0 0 0 3-3V9ZV7.5a1.5 1.5 0 0 0 1.5 1.5H18.5"),
);
