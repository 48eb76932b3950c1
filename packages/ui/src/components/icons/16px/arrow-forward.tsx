import { createIcon, line } from "../create-icon";

export const ArrowForward16 = createIcon(
  "ArrowForward16",
  {},
  line("M14.5 4.5L20.5 10l-6 5.5M20 10h-7.5C7 10 4 13.5 3.5 19.5"),
);
