import { createIcon, line } from "../create-icon";

export const ArrowBoxRight = createIcon(
  "ArrowBoxRight",
  { sized: true },
  line("M15 4h2a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-2M3.5 12H14M10 7.5l4.5 4.5-4.5 4.5"),
);
