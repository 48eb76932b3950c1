/*
 * The frame holds a small sun at (9, 9) and an open ridge line whose two peaks are rounded.
 */
import { createIcon, line } from "../create-icon";

export const ImagesOne16 = createIcon(
  "ImagesOne16",
  { title: "Image", sized: true },
  line(
    "M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3ZM9 8a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM4.5 17.5l4.2-3.9a1.5 1.5 0 0 1 2 0l1.8 1.6 2.3-2.6a1.5 1.5 0 0 1 2.2 0l3 3.2",
  ),
);
