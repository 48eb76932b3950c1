/*
 * Uses the same frame as CalendarOne16 and adds a radius 1 day marker at (15, 15).
 */
import { createIcon, line } from "../create-icon";

export const CalendarToday16 = createIcon(
  "CalendarToday16",
  { sized: true },
  line(
    "M7 5h10a3 3 0 0 1 3 3v9a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-9a3 3 0 0 1 3-3ZM4 10h16M8 3v4M16 3v4M15 14a1 1 0 1 1 0 2 1 1 0 0 1 0-2Z",
  ),
);
