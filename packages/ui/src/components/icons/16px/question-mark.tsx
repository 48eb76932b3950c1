/*
 * The hook is stroked, while the point below is a filled dot.
 */
import { createIcon, line, dot } from "../create-icon";

export const QuestionMark16 = createIcon(
  "QuestionMark16",
  {},
  line("M8 8.5a4 4 0 1 1 6.3 3.28C13 12.7 12 13.3 12 15"),
  dot(12, 19.5, 1.35),
);
