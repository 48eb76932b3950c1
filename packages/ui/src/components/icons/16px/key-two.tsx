/*
 * Two teeth branch off the diagonal shaft, which leads away from a round bow.
 */
import { createIcon, line } from "../create-icon";

export const KeyTwo16 = createIcon(
  "KeyTwo16",
  {},
  line("M8 11.75a4.25 4.25 0 1 1 0 8.5 4.25 4.25 0 0 1 0-8.5ZM11 13l8.5-8.5M16.5 7.5l2.5 2.5M13.5 10.5l1.5 1.5", {
    strokeLinecap: "square",
  }),
);
