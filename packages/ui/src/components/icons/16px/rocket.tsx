import { createIcon, line } from "../create-icon";

export const Rocket16 = createIcon(
  "Rocket16",
  { sized: true },
  line(
    "M9 15l-3-3C8 7 13 3.5 20.5 3.5 20.5 11 17 16 12 18ZM8.5 9H5L3.5 12.5 6 13M15 15.5V19l-3.5 1.5L11 18M5.5 16.5C4.2 17.5 4 20 4 20s2.5-.2 3.5-1.5M14.75 8.25a1 1 0 1 1 0 2 1 1 0 0 1 0-2Z",
  ),
);
