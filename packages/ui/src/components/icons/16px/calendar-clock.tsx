/*
 * The calendar frame and divider break off at the lower right to clear a clock centred on (16.75,
 * 16.75).
 */
import { createIcon, line } from "../create-icon";

export const CalendarClock16 = createIcon(
  "CalendarClock16",
  { sized: true },
  line(
    "M7 5H17A3 3 0 0 1 20 8V10.55M10.55 20H7A3 3 0 0 1 4 17V8A3 3 0 0 1 7 5M4 10H14.9M18.6 10H20M8 3V7M16 3V7M16.75 12a4.75 4.75 0 1 1 0 9.5 4.75 4.75 0 0 1 0-9.5ZM16.75 14.75v2.25h1.5",
  ),
);
