/*
 * The shaft starts at y 5, one unit below the tip.
 */
import { createIcon, line } from "../create-icon";

export const ArrowUp16 = createIcon("ArrowUp16", { sized: true }, line("M12 20V5M6 10l6-6 6 6"));
