import { createIcon, line } from "../create-icon";

export const CircleCheck20 = createIcon(
  "CircleCheck20",
  { title: "Circle Check", sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18Z"),
  line("M8 12.5l2.8 2.8L16 9.3"),
);
