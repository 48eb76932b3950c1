/*
 * The shackle is a half circle resting on the body's top edge.
 */
import { createIcon, line } from "../create-icon";

export const Locked16 = createIcon(
  "Locked16",
  {},
  line("M8 10h8a3 3 0 0 1 3 3v4a3 3 0 0 1-3 3h-8a3 3 0 0 1-3-3v-4a3 3 0 0 1 3-3ZM8 10V8a4 4 0 0 1 8 0v2M12 14v2"),
);
