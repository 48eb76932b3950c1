import { createIcon, line } from "../create-icon";

export const ArrowDownLeftCircle16 = createIcon(
  "ArrowDownLeftCircle16",
  { title: "Arrow down left circle", sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM15.5 8.5L9 15M15 15.5H8.5V9"),
);
