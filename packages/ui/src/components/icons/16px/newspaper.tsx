/*
 * The side sheet joins the main page at x 16, beside three equal text lines.
 */
import { createIcon, line } from "../create-icon";

export const Newspaper16 = createIcon(
  "Newspaper16",
  { sized: true },
  line(
    "M16 9h2.5A1.5 1.5 0 0 1 20 10.5V17.5a2.5 2.5 0 0 1-2.5 2.5H6.5A2.5 2.5 0 0 1 4 17.5V6a2 2 0 0 1 2-2h8a2 2 0 0 1 2 2v11.5M8 8.5h4M8 12.5h4M8 16.25h4",
  ),
);
