/*
 * The body, ear and legs form one open stroke; the coin slot and tail are separate pieces.
 */
import { createIcon, line } from "../create-icon";

export const PiggyBank16 = createIcon(
  "PiggyBank16",
  { sized: true },
  line(
    "M11 6.5h3.5L17.5 4.5v3.3a6 6 0 0 1 1.8 2.7H21v4h-2a6 6 0 0 1-2 2V20h-3.5v-2h-3v2H7v-3.2A5.5 5.5 0 0 1 4.5 12 5.6 5.6 0 0 1 10 6.5M10.5 10h3M4.5 12A2 2 0 0 1 2.5 10",
  ),
);
