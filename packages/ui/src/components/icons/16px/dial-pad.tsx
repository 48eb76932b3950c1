/*
 * Ten dots sit on a 5-unit grid laid out for 20 by 20, so the viewBox must stay with these
 * coordinates.
 */
import { createIcon, dot } from "../create-icon";

export const DialPad16 = createIcon(
  "DialPad16",
  { title: "Dial pad", viewBox: "0 0 20 20" },
  dot(5, 2.5, 1.5),
  dot(10, 2.5, 1.5),
  dot(15, 2.5, 1.5),
  dot(5, 7.5, 1.5),
  dot(10, 7.5, 1.5),
  dot(15, 7.5, 1.5),
  dot(5, 12.5, 1.5),
  dot(10, 12.5, 1.5),
  dot(15, 12.5, 1.5),
  dot(10, 17.5, 1.5),
);
