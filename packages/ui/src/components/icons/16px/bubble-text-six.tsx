/*
 * A speech bubble with its tail at the lower left holds two text lines.
 */
import { createIcon, line } from "../create-icon";

export const BubbleTextSix16 = createIcon(
  "BubbleTextSix16",
  { sized: true },
  line(
    "M7 4h10a3 3 0 0 1 3 3v7.5a3 3 0 0 1-3 3h-3L9.5 21v-3.5H7a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3ZM8.5 8.75h7M8.5 12.75h4",
  ),
);
