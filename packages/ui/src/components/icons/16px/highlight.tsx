/*
 * A slanted marker with a short tip stroke stands above a baseline.
 */
import { createIcon, line } from "../create-icon";

export const Highlight16 = createIcon(
  "Highlight16",
  {},
  line("M14.5 3.5L20 9l-7 6.5H9L8 14.5v-4ZM8.5 15l-2 2M4 20.5h16"),
);
