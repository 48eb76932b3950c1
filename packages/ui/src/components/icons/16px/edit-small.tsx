/*
 * Shares its open frame with EditSmallOne16 but draws a pencil with a blunter end.
 */
import { createIcon, line } from "../create-icon";

export const EditSmall16 = createIcon(
  "EditSmall16",
  {},
  line(
    "M11 5H7a3 3 0 0 0-3 3v9a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-4M9.5 14.5v-3l7.6-7.6a1.8 1.8 0 0 1 2.5 0l.5 .5a1.8 1.8 0 0 1 0 2.5L12.5 14.5Z",
  ),
);
