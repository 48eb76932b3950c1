import { createIcon, line } from "../create-icon";

export const DotsHorizontal20 = createIcon(
  "DotsHorizontal20",
  { sized: true },
  line("M5 11a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM12 11a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM19 11a1 1 0 1 1 0 2 1 1 0 0 1 0-2Z"),
);
