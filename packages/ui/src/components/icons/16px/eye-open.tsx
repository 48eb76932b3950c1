/*
 * Two mirrored lids meet at x 3 and x 21 around an iris of radius 2.75.
 */
import { createIcon, line } from "../create-icon";

export const EyeOpen16 = createIcon(
  "EyeOpen16",
  { title: "Eye open", sized: true },
  line(
    "M3 12c2-4 5.2-6.5 9-6.5s7 2.5 9 6.5c-2 4-5.2 6.5-9 6.5S5 16 3 12ZM12 9.25a2.75 2.75 0 1 1 0 5.5 2.75 2.75 0 0 1 0-5.5Z",
  ),
);
