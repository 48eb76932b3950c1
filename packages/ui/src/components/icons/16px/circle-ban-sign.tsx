/*
 * The slash ends 8 units from the centre; square caps extend it toward the radius 9 circle.
 */
import { createIcon, line } from "../create-icon";

export const CircleBanSign16 = createIcon(
  "CircleBanSign16",
  { sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM6.34 6.34l11.32 11.32", { strokeLinecap: "square" }),
);
