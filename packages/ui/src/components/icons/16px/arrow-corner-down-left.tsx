import { createIcon, line } from "../create-icon";

export const ArrowCornerDownLeft16 = createIcon(
  "ArrowCornerDownLeft16",
  { sized: true },
  line("M20 4.5V10a4 4 0 0 1-4 4H4.5M9 9l-5 5 5 5"),
);
