/*
 * The bubble outline stays open at the upper right, making room for the filled four-point sparkle.
 */
import { createIcon, line, solid } from "../create-icon";

export const BubbleWideSparkle16 = createIcon(
  "BubbleWideSparkle16",
  {},
  line("M12 5H7a4 4 0 0 0-4 4v5a4 4 0 0 0 4 4h1v3l4.5-3H17a4 4 0 0 0 4-4v-1.5"),
  solid("M18 1.5Q18.9 5.1 22.5 6Q18.9 6.9 18 10.5Q17.1 6.9 13.5 6Q17.1 5.1 18 1.5Z"),
);
