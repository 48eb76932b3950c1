/*
 * The radius 8 clock ring is open at the upper right, where the Z sits.
 */
import { createIcon, line } from "../create-icon";

export const ClockSnooze16 = createIcon(
  "ClockSnooze16",
  {},
  line("M11 5A8 8 0 0 1 13.51 5.4M18.91 11.79A8 8 0 1 1 11 5M11 9v4.5l3 1.5M16.5 3h4.5l-4.5 5.5H21"),
);
