import { createIcon, line } from "../create-icon";

export const ArrowDownCircle16 = createIcon(
  "ArrowDownCircle16",
  { sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM12 7.5V16M8 12.5l4 4 4-4"),
);
