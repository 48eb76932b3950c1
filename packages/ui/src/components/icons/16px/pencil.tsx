/*
 * A closed body with a blunt tip, plus a stroke separating the end.
 */
import { createIcon, line } from "../create-icon";

export const Pencil = createIcon(
  "Pencil",
  { sized: true },
  line("M4 20v-4L15.3 4.7a2 2 0 0 1 2.8 0l1.2 1.2a2 2 0 0 1 0 2.8L8 20ZM13.5 6.5l4 4"),
);
