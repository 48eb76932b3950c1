/*
 * A radius 4 head sits above a closed shoulder shape, with a gap between them.
 */
import { createIcon, line } from "../create-icon";

export const PersonTwo16 = createIcon(
  "PersonTwo16",
  { sized: true },
  line(
    "M12 3.5a4 4 0 1 1 0 8 4 4 0 0 1 0-8ZM5 18.5C5 15.8 8 14.5 12 14.5s7 1.3 7 4c0 1.5-1 2-2.5 2h-9C6 20.5 5 20 5 18.5Z",
  ),
);
