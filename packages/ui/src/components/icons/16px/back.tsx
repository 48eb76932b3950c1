/*
 * A left-pointing triangle, its corners rounded by quadratic curves, meets a vertical bar.
 */
import { createIcon, line } from "../create-icon";

export const Back16 = createIcon(
  "Back16",
  { title: "Back", sized: true },
  line("M19.5 6.5Q19.5 4.5 17.8 5.56L9.2 10.94Q7.5 12 9.2 13.06L17.8 18.44Q19.5 19.5 19.5 17.5ZM4.5 5v14"),
);
