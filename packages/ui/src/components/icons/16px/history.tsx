/*
 * A nearly full arc starts at the arrowhead's level and surrounds clock hands.
 */
import { createIcon, line } from "../create-icon";

export const History16 = createIcon("History16", {}, line("M4 4.5V9h4.5M4.3 9a8.5 8.5 0 1 1-.8 3.5M12 8v4.5l3 1.5"));
