/*
 * The front person has a full head, while the one behind shows only the parts that would stay
 * visible.
 */
import { createIcon, line } from "../create-icon";

export const PeopleGroupOne16 = createIcon(
  "PeopleGroupOne16",
  { title: "People group one", sized: true },
  line(
    "M9 4.5a3.5 3.5 0 1 1 0 7 3.5 3.5 0 0 1 0-7ZM2.5 19.5C2.5 16.5 5.5 14.5 9 14.5s6.5 2 6.5 5M15.5 4.7a3.5 3.5 0 0 1 0 6.6M18 14.8c2.1 .8 3.5 2.5 3.5 4.7",
  ),
);
