/*
 * The second coin is only a partial arc, so it appears behind the first.
 */
import { createIcon, line } from "../create-icon";

export const Coins16 = createIcon(
  "Coins16",
  {},
  line("M9 3.5a5.5 5.5 0 1 1 0 11 5.5 5.5 0 0 1 0-11ZM16.8 9.7A5.5 5.5 0 1 1 9.7 16.8", { strokeLinecap: "square" }),
);
