import { createIcon, line } from "../create-icon";

export const ArrowBoxLeft16 = createIcon(
  "ArrowBoxLeft16",
  { title: "Arrow Box Left", sized: true },
  line("M9 4H7a3 3 0 0 0-3 3v10a3 3 0 0 0 3 3h2M9.5 12H20M16 7.5l4.5 4.5-4.5 4.5"),
);
