/*
 * Stacks a stroked bar over a filled dot inside a ring.
 */
import { createIcon, dot, line, ring } from "../create-icon";

export const ExclamationCircle = createIcon(
  "ExclamationCircle",
  {},
  ring(12, 12, 9.25),
  line("M12 7.5v5.25"),
  dot(12, 16, 1.1),
);
