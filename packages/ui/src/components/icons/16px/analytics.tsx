import { createIcon, line } from "../create-icon";

export const Analytics16 = createIcon(
  "Analytics16",
  { title: "Analytics", sized: true },
  line("M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3ZM7.5 12.5h1.5l2-4 2.5 7 1.5-3h1.5"),
);
