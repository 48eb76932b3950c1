/*
 * Two closed, rounded bars are each 4.5 units wide and 14 high, standing 5 units apart around x
 * 12.
 */
import { createIcon, line } from "../create-icon";

export const Pause16 = createIcon(
  "Pause16",
  { title: "Pause", sized: true },
  line(
    "M6.5 5h1.5a1.5 1.5 0 0 1 1.5 1.5v11a1.5 1.5 0 0 1-1.5 1.5h-1.5a1.5 1.5 0 0 1-1.5-1.5v-11a1.5 1.5 0 0 1 1.5-1.5ZM16 5h1.5a1.5 1.5 0 0 1 1.5 1.5v11a1.5 1.5 0 0 1-1.5 1.5h-1.5a1.5 1.5 0 0 1-1.5-1.5v-11a1.5 1.5 0 0 1 1.5-1.5Z",
  ),
);
