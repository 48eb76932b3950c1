/*
 * Two closed bowls share the edge at y 12, forming the letter.
 */
import { createIcon, line } from "../create-icon";

export const Bold16 = createIcon(
  "Bold16",
  {},
  line("M7 5h6a3.5 3.5 0 0 1 0 7H7ZM7 12h7a3.5 3.5 0 0 1 0 7H7Z", { strokeLinecap: "square" }),
);
