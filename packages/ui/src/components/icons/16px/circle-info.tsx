/*
 * The circle and stem are stroked; the filled dot gains a 0.5 stroke, growing its radius from 1 to
 * 1.25.
 */
import { createIcon, line, solid } from "../create-icon";

export const CircleInfo16 = createIcon(
  "CircleInfo16",
  { sized: true },
  line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM12 11.5v5"),
  solid("M12 7a1 1 0 1 1 0 2 1 1 0 0 1 0-2Z", { stroke: "currentColor", strokeWidth: 0.5 }),
);
