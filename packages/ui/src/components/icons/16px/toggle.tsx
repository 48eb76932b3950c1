import { createIcon, line, dot } from "../create-icon";

export const Toggle = createIcon(
  "Toggle",
  { sized: true },
  line("M8.5 5h7a7 7 0 0 1 7 7v0a7 7 0 0 1-7 7h-7a7 7 0 0 1-7-7v0a7 7 0 0 1 7-7Z"),
  dot(8.5, 12, 4),
);
