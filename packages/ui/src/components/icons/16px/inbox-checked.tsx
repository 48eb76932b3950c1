/*
 * A tick floats above a closed tray with a notched front edge.
 */
import { createIcon, line } from "../create-icon";

export const InboxChecked16 = createIcon(
  "InboxChecked16",
  {},
  line("M4 13.5V17a3 3 0 0 0 3 3h10a3 3 0 0 0 3-3v-3.5h-4.5l-1 2.5h-5l-1-2.5ZM8.5 6.5l2.5 2.5 4.5-5"),
);
