import { createIcon, line } from "../create-icon";

export const SquareArrowTopRight16 = createIcon(
  "SquareArrowTopRight16",
  { title: "Square Arrow Top Right", sized: true },
  line("M10.5 5H7a3 3 0 0 0-3 3v9a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-3.5M14.5 4H20v5.5M19.5 4.5L11.5 12.5"),
);
