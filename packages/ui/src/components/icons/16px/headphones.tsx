/*
 * A single open path runs from one ear cup over the radius 8 headband and into the other cup.
 */
import { createIcon, line } from "../create-icon";

export const Headphones = createIcon(
  "Headphones",
  { sized: true },
  line(
    "M4 13.5h2.5A1.5 1.5 0 0 1 8 15v3.5A1.5 1.5 0 0 1 6.5 20H6a2 2 0 0 1-2-2V12a8 8 0 0 1 16 0v6a2 2 0 0 1-2 2h-.5a1.5 1.5 0 0 1-1.5-1.5V15a1.5 1.5 0 0 1 1.5-1.5H20",
    { strokeLinecap: "square" },
  ),
);
