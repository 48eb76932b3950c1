/*
 * A rounded body 11 by 18 units has a short bar near its bottom.
 */
import { createIcon, line } from "../create-icon";

export const CellPhone16 = createIcon(
  "CellPhone16",
  {},
  line("M9.5 3h5a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3v-12a3 3 0 0 1 3-3ZM11 17h2"),
);
