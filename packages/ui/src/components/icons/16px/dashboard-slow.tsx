/*
 * The closing Z draws the dial's flat base; the needle leans left.
 */
import { createIcon, line } from "../create-icon";

export const DashboardSlow16 = createIcon(
  "DashboardSlow16",
  { sized: true },
  line("M5.5 18.7a9 9 0 1 1 13 0ZM12 14.5L8.5 10.5"),
);
