/*
 * Two arrows point to opposite corners, leaving a gap at the centre.
 */
import { createIcon, line } from "../create-icon";

export const Expand45 = createIcon(
  "Expand45",
  { sized: true },
  line("M13.5 10.5L20 4M14 4h6v6M10.5 13.5L4 20M10 20H4v-6"),
);
