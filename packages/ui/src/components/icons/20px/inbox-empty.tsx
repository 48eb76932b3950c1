import { createIcon, line } from "../create-icon";

export const InboxEmpty20 = createIcon(
  "InboxEmpty20",
  { sized: true },
  line(
    "M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3ZM4 14h3.9a1 1 0 0 1 .86 .5l.98 1.5a1 1 0 0 0 .86 .5h2.8a1 1 0 0 0 .86-.5l.98-1.5a1 1 0 0 1 .86-.5H20",
  ),
);
