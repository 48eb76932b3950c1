import { createIcon, line } from "../create-icon";

export const Unlocked16 = createIcon(
  "Unlocked16",
  {},
  line("M8 10h8a3 3 0 0 1 3 3v4a3 3 0 0 1-3 3h-8a3 3 0 0 1-3-3v-4a3 3 0 0 1 3-3ZM8 10V7a4 4 0 0 1 7.6-1.7M12 14v2"),
);
