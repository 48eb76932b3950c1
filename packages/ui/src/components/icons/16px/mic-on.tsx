/*
 * The capsule is exactly two radii wide, 6 units, with the stand curving beneath it.
 */
import { createIcon, line } from "../create-icon";

export const MicOn16 = createIcon(
  "MicOn16",
  { sized: true },
  line("M12 3h0a3 3 0 0 1 3 3v5a3 3 0 0 1-3 3h0a3 3 0 0 1-3-3v-5a3 3 0 0 1 3-3ZM5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3"),
);
