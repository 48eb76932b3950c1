/*
 * A stem from the top ring splits through a rounded bracket to two lower rings.
 */
import { createIcon, line, ring } from "../create-icon";

export const Flow16 = createIcon(
  "Flow16",
  {},
  ring(12, 5.75, 2.5),
  ring(6, 18.25, 2.5),
  ring(18, 18.25, 2.5),
  line("M12 8.75V12M6 15.25V14a2 2 0 0 1 2-2h8a2 2 0 0 1 2 2v1.25"),
);
