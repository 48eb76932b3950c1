/*
 * The trace swings 5.5 units above and below its baseline at y 12.
 */
import { createIcon, line } from "../create-icon";

export const ElectroCardiogram16 = createIcon(
  "ElectroCardiogram16",
  { sized: true },
  line("M2.5 12H8l2.3-5.5 3.4 11L16 12h5.5"),
);
