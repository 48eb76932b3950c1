import { createIcon, line } from "../create-icon";

export const Suitcase16 = createIcon(
  "Suitcase16",
  {},
  line(
    "M6.5 7.5h11a3 3 0 0 1 3 3v6.5a3 3 0 0 1-3 3h-11a3 3 0 0 1-3-3v-6.5a3 3 0 0 1 3-3ZM8.5 7.5V6a2 2 0 0 1 2-2h3a2 2 0 0 1 2 2v1.5M3.5 13.25h17",
  ),
);
