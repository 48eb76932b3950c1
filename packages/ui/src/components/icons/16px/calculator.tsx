/*
 * Strokes the body and fills six keys. Each key's arc ends 0.01 from its start, because SVG drops
 * an arc whose endpoints coincide.
 */
import { createIcon, line, solid } from "../create-icon";

export const Calculator16 = createIcon(
  "Calculator16",
  {},
  line("M8 3h8a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3h-8a3 3 0 0 1-3-3v-12a3 3 0 0 1 3-3ZM9 7.5h6"),
  solid(
    "M8.5 12a.75 .75 0 1 1-.01 0ZM12 12a.75 .75 0 1 1-.01 0ZM15.5 12a.75 .75 0 1 1-.01 0ZM8.5 16.25a.75 .75 0 1 1-.01 0ZM12 16.25a.75 .75 0 1 1-.01 0ZM15.5 16.25a.75 .75 0 1 1-.01 0Z",
    { stroke: "currentColor", strokeWidth: 0.75 },
  ),
);
