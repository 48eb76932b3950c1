/*
 * A rounded square holds a plus sign above a separate minus stroke.
 */
import { createIcon, line } from "../create-icon";

export const Changes16 = createIcon(
  "Changes16",
  {},
  line("M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3ZM12 7v6M9 10h6M9 16.25h6"),
);
