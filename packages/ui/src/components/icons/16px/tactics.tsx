import { createIcon, line } from "../create-icon";

export const Tactics16 = createIcon(
  "Tactics16",
  { sized: true },
  line(
    "M4 4l4 4M8 4L4 8M16 16l4 4M20 16l-4 4M6 15.75a2.25 2.25 0 1 1 0 4.5 2.25 2.25 0 0 1 0-4.5ZM9.5 15.5C13 13 14 10.5 14 5M11 7.5L14 4.5l3 3",
  ),
);
