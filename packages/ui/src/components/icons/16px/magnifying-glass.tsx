/*
 * The handle starts on the lens rim, 7 units from (11, 11).
 */
import { createIcon, line } from "../create-icon";

export const MagnifyingGlass = createIcon(
  "MagnifyingGlass",
  { sized: true },
  line("M11 4a7 7 0 1 1 0 14 7 7 0 0 1 0-14ZM20 20l-4.05-4.05"),
);
