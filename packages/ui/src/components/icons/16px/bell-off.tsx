/*
 * The bell outline is left open at both places where the slash crosses it.
 */
import { createIcon, line } from "../create-icon";

export const BellOff16 = createIcon(
  "BellOff16",
  { title: "Bell off", sized: true },
  line("M9 4.8A6 6 0 0 1 18 10v3.5M6.5 7.7A6 6 0 0 0 6 10v3.5l-1.7 2.4a.7 .7 0 0 0 .6 1.1H16M9.5 20.5h5M4 4l16 16"),
);
