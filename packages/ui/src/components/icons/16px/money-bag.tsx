/*
 * The tied neck and the bag share the edge at y 8, and an S-shaped stroke without a vertical bar
 * marks the front.
 */
import { createIcon, line } from "../create-icon";

export const MoneyBag16 = createIcon(
  "MoneyBag16",
  {},
  line(
    "M9 8L7.5 4.3A.9 .9 0 0 1 8.3 3h7.4a.9 .9 0 0 1 .8 1.3L15 8M9 8h6c3 2.2 5 5.3 5 8.3A4.7 4.7 0 0 1 15.3 21H8.7A4.7 4.7 0 0 1 4 16.3C4 13.3 6 10.2 9 8ZM14 12.5h-2.6a1.25 1.25 0 0 0 0 2.5h1.2a1.25 1.25 0 0 1 0 2.5H10",
  ),
);
