/*
 * The closed pin body tilts, with its needle running to the lower left.
 */
import { createIcon, line } from "../create-icon";

export const Pin16 = createIcon(
  "Pin16",
  {},
  line("M14.2 3.8l6 6-1 .8-1 0-3.7 3.7V17.5l-1.3 1.3-8-8L6.5 9.5H9.7l3.7-3.7V4.8ZM8.5 15.5L4 20"),
);
