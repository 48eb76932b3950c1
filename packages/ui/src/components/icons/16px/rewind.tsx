/*
 * The second left-pointing triangle repeats the first, shifted 10 units right, so a change to one
 * belongs in both.
 */
import { createIcon, line } from "../create-icon";

export const Rewind16 = createIcon(
  "Rewind16",
  {},
  line(
    "M11 7.4Q11 6 9.86 6.81L3.64 11.19Q2.5 12 3.64 12.81L9.86 17.19Q11 18 11 16.6ZM21 7.4Q21 6 19.86 6.81L13.64 11.19Q12.5 12 13.64 12.81L19.86 17.19Q21 18 21 16.6Z",
    { strokeLinecap: "square" },
  ),
);
