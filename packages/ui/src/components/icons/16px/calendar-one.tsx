/*
 * Two binding ticks cross the frame's top edge, above a divider at y 10.
 */
import { createIcon, line } from "../create-icon";

export const CalendarOne16 = createIcon(
  "CalendarOne16",
  { sized: true },
  line("M7 5h10a3 3 0 0 1 3 3v9a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-9a3 3 0 0 1 3-3ZM4 10h16M8 3v4M16 3v4"),
);
