/*
 * The outline stops at (13, 20) and (18.5, 12.5), leaving the corner free for the plus.
 */
import { createIcon, line } from "../create-icon";

export const PageTextAdd16 = createIcon(
  "PageTextAdd16",
  { sized: true },
  line(
    "M13.5 4H8.5A3 3 0 0 0 5.5 7V17A3 3 0 0 0 8.5 20H13M18.5 12.5V9L13.5 4M13.5 4V7.5A1.5 1.5 0 0 0 15 9H18.5M9.5 9.5h1M9.5 13.5h2.5M18 14.5v6M15 17.5h6",
  ),
);
