import { createIcon, line } from "../create-icon";

export const Stop16 = createIcon(
  "Stop16",
  { sized: true },
  line(
    "M8.8 4h6.4a4.8 4.8 0 0 1 4.8 4.8v6.4a4.8 4.8 0 0 1-4.8 4.8h-6.4a4.8 4.8 0 0 1-4.8-4.8v-6.4a4.8 4.8 0 0 1 4.8-4.8Z",
  ),
);
