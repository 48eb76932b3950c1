/*
 * Only the page's upper part is outlined; the three letters below are drawn as strokes, so no font
 * is involved.
 */
import { createIcon, line } from "../create-icon";

export const Pdf16 = createIcon(
  "Pdf16",
  { title: "PDF", sized: true },
  line(
    "M5.5 10V7a3 3 0 0 1 3-3H13.5l5 5V10M13.5 4v3.5A1.5 1.5 0 0 0 15 9h3.5M3.5 20.5v-6.25h1.6a1.9 1.9 0 0 1 0 3.8H3.5M10.25 14.25h.75a2.75 3.13 0 0 1 0 6.25h-.75ZM17.5 20.5v-6.25H21M17.5 17.5h2.75",
  ),
);
