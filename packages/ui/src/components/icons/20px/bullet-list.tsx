import { createIcon, line } from "../create-icon";

export const BulletList20 = createIcon(
  "BulletList20",
  { sized: true },
  line("M5.5 6a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM5.5 16a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM11.5 7H20M11.5 17H20"),
);
