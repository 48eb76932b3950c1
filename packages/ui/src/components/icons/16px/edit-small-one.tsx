/*
 * The square frame is open at the upper right, where the pencil crosses it.
 */
import { createIcon, line } from "../create-icon";

export const EditSmallOne16 = createIcon(
  "EditSmallOne16",
  { title: "Write", sized: true },
  line("M11 5H7a3 3 0 0 0-3 3v9a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-4M10 14l.8-3.2 7-7a1.7 1.7 0 0 1 2.4 2.4l-7 7Z"),
);
