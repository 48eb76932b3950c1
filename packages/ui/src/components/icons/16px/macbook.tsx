/*
 * The screen outline is open at the bottom, above a wider base line.
 */
import { createIcon, line } from "../create-icon";

export const Macbook16 = createIcon(
  "Macbook16",
  { sized: true },
  line("M5 15.5V7a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v8.5M3 19h18", { strokeLinecap: "square" }),
);
