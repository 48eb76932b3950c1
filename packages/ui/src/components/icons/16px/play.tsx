/*
 * Strokes a right-pointing triangle whose corners are softened by quadratic curves, without
 * filling it.
 */
import { createIcon, line } from "../create-icon";

export const Play16 = createIcon(
  "Play16",
  { title: "Play icon", sized: true },
  line("M6.5 5.7Q6.5 3.5 8.4 4.61L19.1 10.89Q21 12 19.1 13.11L8.4 19.39Q6.5 20.5 6.5 18.3Z"),
);
