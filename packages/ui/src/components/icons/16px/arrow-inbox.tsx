import { createIcon, line } from "../create-icon";

export const ArrowInbox16 = createIcon(
  "ArrowInbox16",
  {},
  line("M12 4v10M7.5 10l4.5 4.5 4.5-4.5M4 15v2a3 3 0 0 0 3 3h10a3 3 0 0 0 3-3v-2"),
);
