import { createIcon, line } from "../create-icon";

export const ArrowCornerUpLeft = createIcon(
  "ArrowCornerUpLeft",
  { sized: true },
  line("M20 19.5V14a4 4 0 0 0-4-4H4.5M9 5l-5 5 5 5"),
);
