import { createIcon, line } from "../create-icon";

export const CirclePlaceholderOn16 = createIcon(
  "CirclePlaceholderOn16",
  { title: "Circle Placeholder On", sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18Z"),
);
