import { createIcon, line } from "../create-icon";

export const ArrowsRepeat20 = createIcon(
  "ArrowsRepeat20",
  { title: "Arrows repeat", sized: true },
  line("M4 11.5V10a4 4 0 0 1 4-4h11.5"),
  line("M16.5 2.5L20 6l-3.5 3.5"),
  line("M20 12.5V14a4 4 0 0 1-4 4H4.5"),
  line("M7.5 14.5L4 18l3.5 3.5"),
);
