/*
 * A radius 7 arc closes into the neck, with a separate base stroke below.
 */
import { createIcon, line } from "../create-icon";

export const LightBulbSimple16 = createIcon(
  "LightBulbSimple16",
  {},
  line("M8.5 15.6a7 7 0 1 1 7 0V17.5H8.5ZM10 21h4", { strokeLinecap: "square" }),
);
