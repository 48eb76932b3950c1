/*
 * Two rings share a vertical stem, and a curve joins the third ring to it.
 */
import { createIcon, line, ring } from "../create-icon";

export const Branch16 = createIcon(
  "Branch16",
  { sized: true },
  ring(7, 5.5, 2.25),
  ring(7, 18.5, 2.25),
  ring(17, 7.5, 2.25),
  line("M7 8.5v7M17 10.5a3.5 3.5 0 0 1-3.5 3.5H10a3 3 0 0 0-3 1.5"),
);
