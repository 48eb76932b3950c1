/*
 * Four rounded corner brackets leave a 6-unit gap on each side.
 */
import { createIcon, line } from "../create-icon";

export const FullScreen16 = createIcon(
  "FullScreen16",
  {},
  line("M9 4H7a3 3 0 0 0-3 3v2M15 4h2a3 3 0 0 1 3 3v2M20 15v2a3 3 0 0 1-3 3h-2M9 20H7a3 3 0 0 1-3-3v-2"),
);
